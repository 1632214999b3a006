#pragma once

#include <iostream>
#include <termios.h>
#include <unistd.h>

// While this object exists, input typed at a terminal is not shown.
class HiddenInput {
public:
    explicit HiddenInput(const char* prompt) : m_terminal(tcgetattr(STDIN_FILENO, &m_before) == 0) {
        if (!m_terminal) return;
        termios hidden = m_before;
        hidden.c_lflag &= ~tcflag_t(ECHO);
        tcsetattr(STDIN_FILENO, TCSADRAIN, &hidden);
        std::cerr << prompt;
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
