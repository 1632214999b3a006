#pragma once

#include "loggers/cmd_info_logger.h"
#include "pm_common/messages.h"

#include <algorithm>
#include <span>
#include <vector>

// For tasks that handle several commands, with a function for each. The static function commands() of such a task
// returns its table.

template <class Task> struct CommandHandler {
    u32 command;
    void (Task::*handle)(const ZarvoCmdMSG&);
};

// The commands of such a task, for the creation table. `others` are commands that it only logs.
template <class Task> std::vector<u32> commandsOf(std::initializer_list<u32> others = {}) {
    std::vector<u32> numbers(others);
    for (const CommandHandler<Task>& handler : Task::commands()) numbers.push_back(handler.command);
    return numbers;
}

// Handles a command if its sender is allowed to send it, and ends the task.
template <class Task> void serveCommand(Task& task, const ZarvoCmdMSG& message,
                                        std::type_identity_t<std::span<const CommandHandler<Task>>> handlers,
                                        const char* unknown,
                                        const LocationInfo& place = std::source_location::current()) {
    if (CPMSCommonFunctions::checkUserRightAndTrustDomain(&message)) {
        const CCmdInfoLogger scope(&message, EnLogLevel::Info, place);
        const auto found = std::ranges::find(handlers, message.header.cmdCode, &CommandHandler<Task>::command);
        if (found != handlers.end())
            (task.*found->handle)(message);
        else
            LogProcess::Warn(unknown, place);
    }
    task.ZarvoSetTaskState(3);
}

template <class Message> bool decode(const ZarvoCmdMSG& command, Message& message, const char* failure,
                                     const LocationInfo& place = std::source_location::current()) {
    if (AsnDecode(message, command.body)) return true;
    LogProcess::Warn(failure, place);
    return false;
}
