#pragma once

// Passes objects in messages within the process: the message contains a token, the table the object.
#include "zarvo_sdk/export.h"

#include <memory>
#include <string>
#include <typeindex>

class ZARVO_API HandOverTable {
public:
    static std::string put(std::shared_ptr<void>, std::type_index); // returns the token: "0x" and 16 random hex digits
    static std::shared_ptr<void> take(const std::string& token, std::type_index);
    static void drop(const std::string& token);
};
