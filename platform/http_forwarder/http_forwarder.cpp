/*
 * Sends one request and waits for its answer, either over the network with libcurl or by calling a
 * function in this process. The URL is percent-encoded first, and then its first character selects
 * the way. Both ways fill the same answer: errorCode tells whether there was one, and httpStatus
 * carries its result. The registered function is shared by all threads, whereas each thread has
 * its own curl handle.
 */
#include "http_forwarder/http_forwarder.h"

#include "json_helpers/json_utils.h"
#include "tracelog/tracelog.h"
#include "zarvo_sdk/free.h"
#include "zarvo_sdk/node.h"
#include "zarvo_sdk/server_paths.h"
#include "zarvo_taskmgr/process.h"

#include <curl/curl.h>

#include <algorithm>
#include <atomic>
#include <memory>

namespace NETP {
namespace {

constexpr int kNoAnswer = 0x39000012;

std::atomic<LocalService> localService;

// Encodes the part after the host. In the host, "[" and "]" belong to an address. A "#" would end the path.
std::string encoded(const std::string& url) {
    const std::size_t host = url.find("://");
    // Without a "/" or "?" after the host, find_first_of returns npos, which min reduces to the
    // length, so nothing is encoded. A URL without "://" is encoded from its start.
    const std::size_t path = host == std::string::npos ? 0 : std::min(url.find_first_of("/?", host + 3), url.size());
    std::string out = url.substr(0, path);
    for (const unsigned char c : url.substr(path)) {
        if (std::isalnum(c) || std::string_view("-._~:/?@!$&'()*+,;=%").find(c) != std::string_view::npos)
            out += c;
        else
            for (const char part : {'%', "0123456789ABCDEF"[c >> 4], "0123456789ABCDEF"[c & 15]}) out += part;
    }
    return out;
}

void askLocalService(const SendHttpMsgReqStruct& request, const std::string& url, SendHttpMsgRspStruct& answer) {
    // The pointer is loaded once, so the check and the call below use the same function even if
    // another thread replaces it in between.
    const LocalService service = localService;
    Json::Value body;
    if (!service) {
        answer.errorCode = kNoAnswer;
        LogProcess::Warn("There is neither a REST gateway nor a local service");
    } else if (!request.body.empty() && JsonUtils::ParseToJson(body, request.body) != 0)
        answer.httpStatus = 400;
    else {
        const auto [status, content] = service(request.method, url, body);
        answer.httpStatus = status;
        if (!content.isNull()) answer.body = JsonUtils::ToText(content);
    }
}

struct Body {
    std::string& text;
    const std::size_t longest;
};

std::size_t append(char* data, std::size_t, std::size_t size, void* target) {
    const Body& body = *static_cast<Body*>(target);
    // The text is at most as long as the limit, so this subtraction can't wrap, whereas a sum
    // could. libcurl treats a result other than the given size as a write error.
    if (size > body.longest - body.text.size()) return 0; // ends the transfer
    body.text.append(data, size);
    return size;
}

// libcurl aborts the transfer if this returns something other than 0.
int stopAtExit(void*, curl_off_t, curl_off_t, curl_off_t, curl_off_t) { return ZarvoIsExit(); }

using Handle = std::unique_ptr<CURL, Free<curl_easy_cleanup>>;
using Headers = std::unique_ptr<curl_slist, Free<curl_slist_free_all>>;

void sendOut(const SendHttpMsgReqStruct& request, const std::string& url, SendHttpMsgRspStruct& answer) {
    // The initialization of a static variable runs once, even if several threads send their first
    // request at the same time.
    static const CURLcode started = curl_global_init(CURL_GLOBAL_DEFAULT);
    thread_local const Handle handle(started == CURLE_OK ? curl_easy_init() : nullptr); // keeps the connection open
    CURL* const curl = handle.get();
    // Removes the options of the thread's previous request, such as its body, but keeps the open
    // connections.
    curl_easy_reset(curl);
    curl_easy_setopt(curl, CURLOPT_URL, url.c_str());
    curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(curl, CURLOPT_PROXY, ""); // the services are part of the installation
    curl_easy_setopt(curl, CURLOPT_NOSIGNAL, 1L);
    // At least one second, because libcurl takes 0 as no limit.
    curl_easy_setopt(curl, CURLOPT_TIMEOUT, std::max(1L, static_cast<long>(request.timeout.count())));
    // Without this, libcurl wouldn't call stopAtExit.
    curl_easy_setopt(curl, CURLOPT_NOPROGRESS, 0L);
    curl_easy_setopt(curl, CURLOPT_XFERINFOFUNCTION, stopAtExit);
    if (const Json::Value& ca = ns_zarvosdk_wrap::NodeSettings()["restGatewayCa"]; ca.isString())
        curl_easy_setopt(curl, CURLOPT_CAINFO, ZarvoGetConfFullPath(ca.asString()).c_str());

    // The empty value removes this header, so that libcurl doesn't wait for the server's consent
    // before it sends a larger body.
    Headers headers(curl_slist_append(nullptr, "Expect:"));
    if (!request.body.empty() || request.method == "POST" || request.method == "PUT") {
        curl_slist_append(headers.get(), "Content-Type: application/json");
        // libcurl doesn't copy the body, so it must stay unchanged until the transfer ends.
        curl_easy_setopt(curl, CURLOPT_POSTFIELDS, request.body.c_str());
        curl_easy_setopt(curl, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request.body.size()));
    }
    // POSTFIELDS selects POST; this replaces the method's name, for example with PUT or DELETE.
    curl_easy_setopt(curl, CURLOPT_CUSTOMREQUEST, request.method.c_str());
    curl_easy_setopt(curl, CURLOPT_HTTPHEADER, headers.get());
    Body body{answer.body, request.longestAnswer};
    curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, append);
    curl_easy_setopt(curl, CURLOPT_WRITEDATA, &body);

    char details[CURL_ERROR_SIZE] = ""; // such as an expired certificate
    curl_easy_setopt(curl, CURLOPT_ERRORBUFFER, details);
    const CURLcode result = curl_easy_perform(curl);
    // The handle outlives this function, so it must not keep a pointer to the local buffer.
    curl_easy_setopt(curl, CURLOPT_ERRORBUFFER, nullptr);
    if (result != CURLE_OK) {
        // This also drops the part of the body that arrived before the failure.
        answer = {.errorCode = kNoAnswer};
        LogProcess::Warn(request.method + ' ' + url.substr(0, url.find('?')) + ": " +
                         (*details ? details : curl_easy_strerror(result)));
        return;
    }
    long status = 0;
    curl_easy_getinfo(curl, CURLINFO_RESPONSE_CODE, &status);
    answer.httpStatus = static_cast<int>(status);
}

} // namespace

void DirectSendTheHttpMsg(const SendHttpMsgReqStruct& request, SendHttpMsgRspStruct& answer) {
    answer = {};
    const std::string url = encoded(request.url);
    url.starts_with('/') ? askLocalService(request, url, answer) : sendOut(request, url, answer);
}

void SetLocalService(LocalService service) { localService = service; }

} // namespace NETP

std::string FrameUtil::GetIRReqHeadByAppVerJson() { return ns_zarvosdk_wrap::GetIRBaseURL(); }
