#pragma once

#include <string>
#include <string_view>

// The lines of a Y.1731 history file. Each is a resource with its values: "TYPE 1,VC_ID 100,PRI 7;5@3,7,2@2,".
namespace pw {

// Calls piece(text) for each piece before a separator.
template <class Piece> void forEachEnded(std::string_view text, char separator, const Piece& piece) {
    for (std::size_t end; (end = text.find(separator)) != text.npos; text.remove_prefix(end + 1))
        piece(text.substr(0, end));
}

// Calls attribute(name, value) for each attribute of a line's resource.
template <class Attribute> void forEachAttribute(std::string_view text, const Attribute& attribute) {
    const auto split = [&](std::string_view piece) {
        const std::size_t blank = piece.rfind(' ');
        if (blank == piece.npos) return attribute(piece, std::string_view());
        std::string_view name = piece.substr(0, blank);
        if (name.find(' ') == name.npos) return attribute(name, piece.substr(blank + 1));
        std::string tight(name);
        std::erase(tight, ' ');
        attribute(tight, piece.substr(blank + 1));
    };
    forEachEnded(text, ',', split);
    if (const std::string_view last = text.substr(text.rfind(',') + 1); !last.empty()) split(last);
}

// Expands repeated values: "5@3,7," becomes "5,5,5,7,". Returns at most 65534 characters.
void EOAM_Y1731_CO_FUNC_DecodeRLE(std::string_view encoded, std::string& decoded);

} // namespace pw
