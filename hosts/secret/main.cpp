#include "zarvo_cipher/zarvo_cipher.h"

#include <iostream>

#include <termios.h>
#include <unistd.h>

namespace {

// While this object exists, input typed at a terminal is not shown.
class HiddenInput {
public:
    HiddenInput() : m_terminal(tcgetattr(STDIN_FILENO, &m_before) == 0) {
        if (!m_terminal) return;
        termios hidden = m_before;
        hidden.c_lflag &= ~tcflag_t(ECHO);
        tcsetattr(STDIN_FILENO, TCSADRAIN, &hidden);
        std::cerr << "Secret: ";
    }
    ~HiddenInput() {
        if (!m_terminal) return;
        tcsetattr(STDIN_FILENO, TCSADRAIN, &m_before);
        std::cerr << '\n';
    }

private:
    termios m_before;
    bool m_terminal;
};

} // namespace

int main(int count, char**) {
    if (count > 1) {
        std::cerr << "usage: secret < SECRET\nPrints the form in which this installation stores the secret.\n";
        return 2;
    }
    std::string line;
    {
        const HiddenInput hidden;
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
