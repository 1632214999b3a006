#pragma once

#include "typereflect/Fields.h"
#include "zarvo_sdk/export.h"
#include <algorithm>
#include <cstdint>
#include <list>
#include <memory>
#include <ostream>
#include <string>
#include <utility>

struct ZARVO_API CSM_Exception {
    int code;
    const char* text;
};

// ---- basic types: `id` is the BER identifier; content() and setContent() access the bytes after the length

// INTEGER of 32 bits. Identifiers above 2^31 are stored without loss; read them with asUnsigned().
class ZARVO_API AsnInt {
public:
    static constexpr unsigned char id = 0x02;
    constexpr AsnInt() = default;
    constexpr AsnInt(std::integral auto value) : value_(static_cast<std::int32_t>(value)) {}
    constexpr operator int() const { return value_; }
    constexpr std::uint32_t asUnsigned() const { return static_cast<std::uint32_t>(value_); }
    std::string content() const;
    void setContent(std::string_view bytes);

private:
    std::int32_t value_ = 0;
};
using AsnTinyInt = AsnInt;
struct AsnEnum : AsnInt {
    static constexpr unsigned char id = 0x0a;
    using AsnInt::AsnInt;
};

class ZARVO_API AsnBool {
public:
    static constexpr unsigned char id = 0x01;
    constexpr AsnBool(bool value = false) : value_(value) {}
    constexpr operator bool() const { return value_; }
    std::string content() const { return {value_ ? '\xff' : '\0'}; }
    void setContent(std::string_view bytes);

private:
    bool value_;
};

// OCTET STRING: any bytes. text() returns the part before the first zero byte.
struct AsnOcts : std::string {
    static constexpr unsigned char id = 0x04;
    using std::string::string;
    AsnOcts(std::string value) : std::string(std::move(value)) {}
    std::string text() const { return c_str(); }
    std::string_view content() const { return *this; }
    void setContent(std::string_view bytes) { assign(bytes); }
};
struct UTCTime : AsnOcts {
    static constexpr unsigned char id = 0x17;
    using AsnOcts::AsnOcts;
};

// An OCTET STRING that contains a secret. It is masked when printed, and wiped on destruction.
struct AsnSecret : AsnOcts {
    using AsnOcts::AsnOcts;
    AsnSecret(const AsnSecret&) = default;
    AsnSecret& operator=(const AsnSecret&) = default;
    ~AsnSecret() { std::fill_n(const_cast<volatile char*>(data()), size(), '\0'); }
};

struct AsnNull { // the body of a command without parameters
    static constexpr unsigned char id = 0x05;
    std::string content() const { return {}; }
    void setContent(std::string_view) {}
};

// ---- messages

struct AsnSequence {
    static constexpr unsigned char id = 0x30;
};                                         // a context tag replaces the field's own tag
struct AsnSequence_ExTag : AsnSequence {}; // a context tag is wrapped around the whole field
template <std::derived_from<AsnSequence> T> inline constexpr std::size_t refl::markerBases<T> = 1;

inline constexpr int untagged = -1;

// An OPTIONAL field: not set, or a value, which is copied with it.
template <class T, int Tag> class Opt {
public:
    Opt() = default;
    Opt(const T& value) : value_(std::make_unique<T>(value)) {}
    Opt(const Opt& other) : value_(other ? std::make_unique<T>(*other) : nullptr) {}
    Opt(Opt&&) noexcept = default;
    Opt& operator=(Opt other) noexcept {
        value_ = std::move(other.value_);
        return *this;
    }
    Opt& operator=(T value) {
        getOrCreate() = std::move(value);
        return *this;
    }
    explicit operator bool() const { return value_ != nullptr; }
    T& operator*() { return *value_; }
    const T& operator*() const { return *value_; }
    T* operator->() { return value_.get(); }
    const T* operator->() const { return value_.get(); }
    T& getOrCreate() { return value_ ? *value_ : *(value_ = std::make_unique<T>()); }
    T valueOrDefault() const { return value_ ? *value_ : T{}; } // 0 or empty if it is not set
    void reset() { value_.reset(); }

private:
    std::unique_ptr<T> value_;
};

// SEQUENCE OF: a std::list, so elements keep their address and may be erased while iterating.
template <class T> struct AsnSeqOf : std::list<T> {
    static constexpr unsigned char id = 0x30;
    using std::list<T>::list;
    T& Append() { return this->emplace_back(); }
};

template <class T>
concept AsnSequenceType = std::derived_from<T, AsnSequence>;
template <class T>
concept AsnListType = requires(T& list) {
    list.Append();
};
template <class T>
concept AsnMessage = AsnSequenceType<T> || AsnListType<T> || std::same_as<T, AsnNull>;

template <AsnSequenceType T> bool operator==(const T& a, const T& b) { return refl::fields(a) == refl::fields(b); }
template <class T, int Tag> bool operator==(const Opt<T, Tag>& a, const Opt<T, Tag>& b) {
    return a && b ? *a == *b : !a && !b;
}

// ---- BER

namespace ZARVO_API asnkit {

// A length comes before the data that it measures. So messages are written backwards, starting with the last byte, and
// reversed when they are complete. This way nothing is moved or measured twice.
// Length and identifier of everything written since `end`.
void putHead(std::string& out, std::size_t end, unsigned char id);

template <class T> void putContent(std::string& out, const T& value);

template <class Owner, class T> void putField(std::string& out, const T& value) {
    const std::size_t end = out.size();
    putContent(out, value);
    putHead(out, end, T::id);
}
template <class Owner, class T, int Tag> void putField(std::string& out, const Opt<T, Tag>& value) {
    if (!value) return;
    const std::size_t end = out.size();
    if constexpr (Tag == untagged)
        putField<Owner>(out, *value);
    else if constexpr (std::derived_from<Owner, AsnSequence_ExTag>) {
        putField<Owner>(out, *value);
        putHead(out, end, 0xa0 | Tag);
    } else {
        putContent(out, *value);
        putHead(out, end, 0x80 | (T::id & 0x20) | Tag);
    }
}

template <class T> void putContent(std::string& out, const T& value) {
    if constexpr (AsnSequenceType<T>) {
        const auto fields = refl::fields(value);
        [&]<std::size_t... I>(std::index_sequence<I...>) {
            (putField<T>(out, std::get<sizeof...(I) - 1 - I>(fields)), ...);
        }
        (std::make_index_sequence<std::tuple_size_v<decltype(fields)>>());
    } else if constexpr (AsnListType<T>)
        for (auto item = value.rbegin(); item != value.rend(); ++item) putField<T>(out, *item);
    else {
        const auto& bytes = value.content();
        out.append(std::rbegin(bytes), std::rend(bytes));
    }
}

// Reads the elements of a content one after another. Only this class checks lengths and depth.
class Reader {
public:
    static constexpr int maxDepth = 64;
    explicit Reader(std::string_view bytes, int depth = 0) : bytes_(bytes), depth_(depth) {}
    bool atEnd() const { return bytes_.empty(); }
    bool nextIs(unsigned char id) const { return !atEnd() && static_cast<unsigned char>(bytes_[0]) == id; }
    Reader next(); // a reader of the next element's content
    std::string_view rest() const { return bytes_; }

private:
    std::string_view bytes_;
    int depth_;
};

template <class T> void setContent(Reader in, T& value);

template <class Owner, class T> void readField(Reader& in, T& value) {
    if (!in.nextIs(T::id)) {
        if constexpr (AsnListType<T>)
            throw CSM_Exception{-54, "AsnList::BDec: ERROR tag on SEQUENCE OF is wrong."};
        else
            throw CSM_Exception{-1, "Unexpected Tag"};
    }
    setContent(in.next(), value);
}
template <class Owner, class T, int Tag> void readField(Reader& in, Opt<T, Tag>& value) {
    constexpr bool wrapped = std::derived_from<Owner, AsnSequence_ExTag>;
    constexpr unsigned char id = Tag == untagged ? T::id : wrapped ? 0xa0 | Tag : 0x80 | (T::id & 0x20) | Tag;
    if (!in.nextIs(id)) return;
    Reader inner = in.next();
    if constexpr (wrapped && Tag != untagged)
        readField<Owner>(inner, value.getOrCreate());
    else
        setContent(inner, value.getOrCreate());
}

template <class T> void setContent(Reader in, T& value) {
    if constexpr (AsnSequenceType<T>) // fields that a newer peer appends are ignored
        refl::forEachField(value, [&](auto, auto& f) { readField<T>(in, f); });
    else if constexpr (AsnListType<T>)
        while (!in.atEnd()) readField<T>(in, value.Append());
    else
        value.setContent(in.rest());
}

// ---- text form

void line(std::ostream& out, unsigned indent);             // a new line with its indentation
void printOcts(std::ostream& out, std::string_view bytes); // as text, or as hex if a byte is not printable

template <class T> const T* valueOf(const T& field) { return &field; }
template <class T, int Tag> const T* valueOf(const Opt<T, Tag>& field) { return field ? &*field : nullptr; }

template <class T> void Print(std::ostream& out, const T& value, unsigned indent, bool pretty) {
    if constexpr (AsnSequenceType<T>) {
        refl::forEachField(value, [&](std::string_view name, const auto& field) {
            const auto* v = valueOf(field);
            if (!v) return;
            if (std::exchange(pretty, true)) line(out, indent);
            out << name << (v->id == AsnSequence::id ? ":" : ": ");
            Print(out, *v, indent + 1, true);
        });
    } else if constexpr (AsnListType<T>) {
        for (const auto& item : value) {
            if (pretty) line(out, indent);
            out << "- ";
            Print(out, item, indent + 1, false);
        }
    } else if constexpr (std::same_as<T, AsnSecret>)
        out << "******";
    else if constexpr (std::derived_from<T, AsnOcts>)
        printOcts(out, value);
    else if constexpr (std::same_as<T, AsnBool>)
        out << (value ? "true" : "false");
    else if constexpr (std::derived_from<T, AsnInt>)
        out << int(value);
}

} // namespace asnkit

// ---- parameters of the functions below

class AsnType { // any message, for reading: encoding, printing
public:
    template <AsnMessage T> AsnType(const T& message)
        : message_(&message),
          encode_([](const void* m, std::string& out) { asnkit::putField<T>(out, *static_cast<const T*>(m)); }),
          print_([](const void* m, std::ostream& out) {
              asnkit::Print(out, *static_cast<const T*>(m), 0, AsnListType<T>);
          }) {}
    std::string encoded() const {
        std::string out;
        encode_(message_, out);
        std::ranges::reverse(out);
        return out;
    }
    void print(std::ostream& out) const { print_(message_, out); }

private:
    const void* message_;
    void (*encode_)(const void*, std::string&);
    void (*print_)(const void*, std::ostream&);
};

class AsnTarget { // any message, for writing
public:
    template <AsnMessage T> AsnTarget(T& message)
        : message_(&message),
          decode_([](void* m, std::string_view bytes) {
              auto& target = *static_cast<T*>(m);
              target = T{};
              asnkit::Reader in(bytes);
              if (!bytes.empty()) asnkit::readField<T>(in, target);
          }) {}
    void decode(std::string_view bytes) const { decode_(message_, bytes); } // clears it first; throws CSM_Exception
private:
    void* message_;
    void (*decode_)(void*, std::string_view);
};

// Return non-zero on success. A message longer than max is refused. If decoding fails, the message is empty.
ZARVO_API int AsnEncode(const AsnType& message, std::string& out, std::size_t max = 100000);
ZARVO_API int AsnDecode(AsnTarget message, std::string_view bytes);
ZARVO_API std::string toString(const AsnType& message);

// "QAsnErrInfoList"; for a list that is only an alias of the template: "AsnSeqOf<T>".
template <AsnMessage T> constexpr std::string_view typeName(const T&) {
    if constexpr (AsnListType<T>)
        if (std::same_as<T, AsnSeqOf<typename T::value_type>>) return "AsnSeqOf<T>";
    return refl::typeName<T>();
}
