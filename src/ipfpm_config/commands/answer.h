/*
 * Frame for command handlers: it decodes the request, checks that its item list has entries, lets
 * a callback fill the response and sends that from a single place, so callbacks must not send
 * anything themselves.
 */
#pragma once

#include "common/result_codes.h"
#include "messages/qinvpmsrtp.h"
#include "pm_common/command_handlers.h"

inline void setErrorResponse(qinvPMSRTP::QAsnErrorResponse& response, u32 code, const std::string& text) {
    response.errorCode = code;
    response.errMsg = AsnOcts(text);
}

// Calls work(request, response) if the request can be decoded and has items. Always sends an answer.
template <class Response, class Request, class Items, class Work>
void answer(ZarvoTask& task, const ZarvoCmdMSG& command, Items Request::*items, const char* unreadable,
            const char* withoutItems, const Work& work) {
    Request request;
    Response response;
    const bool isReadable = decode(command, request, unreadable);
    if (isReadable && !(request.*items).empty()) {
        work(request, response);
    } else {
        if (isReadable) LogProcess::Warn(withoutItems);
        // The client gets the same code for an unreadable and an empty request.
        response.errMsg.errorCode = u32{rc::DecodeFailed};
    }
    CPMSCommonFunctions::sendResponseMsg(&task, response, &command);
}
