/*
 * Reads one line from standard input, encrypts it and prints the stored form. The exit code is 2
 * if there are any arguments, 1 if the input, the encryption or the output fails, and otherwise 0.
 */
#include "common/hidden_input.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <iostream>

int main(int count, char**) {
    if (count > 1) {
        std::cerr << "usage: secret < SECRET\nPrints the form in which this installation stores the secret.\n";
        return 2;
    }
    std::string line;
    {
        const HiddenInput hidden("Secret: ");
        if (!std::getline(std::cin, line)) {
            std::cerr << "secret: no value on standard input\n";
            return 1;
        }
    }
    if (line.ends_with('\r')) line.pop_back(); // the file comes from Windows
    std::string stored;
    if (ZARVOAESCipher::encryptEx(AutoPassword(std::move(line)).text(), stored) != 0) return 1; // the reason is logged
    std::cout << stored << std::endl;
    return std::cout ? 0 : 1;
}
