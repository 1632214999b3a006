/*
 * Sends JSON documents as HTTPS form posts within a login session and delivers the reply as JSON
 * or as a file. Both public request methods take the lock, turn the document into text and give
 * sendWithSession a function that performs one transfer; it builds the URL from the current
 * session, and if the session is refused it logs in, stores the new one and sends once more. The
 * lock is held throughout because the session is read and replaced on the way. Each transfer gets
 * a fresh curl handle, so requests share only the session, server URL, credentials and certificate
 * settings.
 */
#include "rest_client/zovk_client.h"

#include "common/result_codes.h"
#include "files/vyk.h"
#include "json_helpers/json_utils.h"
#include "pm_common/failure.h"
#include "pm_common/files.h"
#include "pm_common/settings.h"
#include "rest_client/json_transfer.h"
#include "rest_client/pm_http_cmd.h"
#include "rest_client/wipe_string.h"
#include "tracelog/tracelog.h"
#include "zarvo_cipher/zarvo_cipher.h"
#include "zarvo_sdk/free.h"
#include "zarvo_taskmgr/process.h"

#include <curl/curl.h>
#include <json/writer.h>

#include <cstdio>
#include <memory>
#include <string_view>

namespace {

// Marks the login transfer, whose body is sent as it is and not as a form.
constexpr int loginOperation = -1;
// 1 << 30 is 1073741824 bytes. The limit applies to downloaded files as well, because every
// transfer uses the same progress function.
constexpr curl_off_t maxReply = 1 << 30;
// Used both to build the URL and to find where to cut it before logging.
constexpr std::string_view sessionParameter = "/?roarand=";

using Curl = std::unique_ptr<CURL, Free<curl_easy_cleanup>>;
using Form = std::unique_ptr<curl_mime, Free<curl_mime_free>>;
using Headers = std::unique_ptr<curl_slist, Free<curl_slist_free_all>>;

bool isDone(long status) { return status == 200 || status == 202; }
// These answers mean that a login is worth trying; a 302 is not followed, as curl does not follow
// redirects by default.
bool isSessionRefused(long status) { return status == 203 || status == 302 || status == 403; }

int parseResponse(const std::string& text, Json::Value& document) {
    if (JsonUtils::ParseToJson(document, text) == 0) return 0;
    LogProcess::Warn("Parse buffer to json_object failed.");
    return 1;
}

// Curl calls this during the transfer, and a nonzero result aborts it. The caller then sees a
// failed transfer, not an HTTP status.
int isOver(void*, curl_off_t, curl_off_t received, curl_off_t, curl_off_t) {
    return ZarvoIsExit() || received > maxReply;
}

// These constants set the lowest version allowed, so a higher one can still be negotiated. The
// comparison is exact: "tlsv1.2" or an empty name leaves the choice to curl.
long lowestTlsVersion(const std::string& name) {
    constexpr std::pair<std::string_view, long> versions[] = {{"TLSv1", CURL_SSLVERSION_TLSv1_0},
                                                              {"TLSv1.0", CURL_SSLVERSION_TLSv1_0},
                                                              {"TLSv1.1", CURL_SSLVERSION_TLSv1_1},
                                                              {"TLSv1.2", CURL_SSLVERSION_TLSv1_2},
                                                              {"TLSv1.3", CURL_SSLVERSION_TLSv1_3}};
    for (const auto& [known, version] : versions)
        if (known == name) return version;
    return CURL_SSLVERSION_DEFAULT;
}

// The last regular file in the tree is the revocation list.
void EachFiles(const std::string& directory, std::string& revocationList) {
    std::list<std::string> names;
    if (VYK::readDir(directory, names) != 0) LogProcess::Info("opendir cer error");
    for (const std::string& name : names) {
        const std::string path = directory + "/" + name;
        LogProcess::Info(path);
        struct stat status;
        // An entry that cannot be examined is skipped and does not end the search.
        if (VYK::stat(path, &status) != 0) continue;
        // Later finds replace earlier ones, and a subdirectory counts at its place in the listing:
        // with a.pem followed by a directory holding b.pem, the result is b.pem. A directory
        // without files leaves the result as it was.
        if (S_ISREG(status.st_mode))
            revocationList = path;
        else if (S_ISDIR(status.st_mode))
            EachFiles(path, revocationList);
    }
}

std::string findRevocationList() {
    const std::string directory = solutionDirectory() + "/crl";
    LogProcess::Info("cerPath is : " + directory);
    std::list<std::string> allowed;
    CPMSCommonFunctions::GetWhiteListForPathChecked(allowed);
    // Stays empty when the path is refused or no file is found; the caller then sets no revocation
    // list.
    std::string revocationList;
    if (CPMSCommonFunctions::checkForbiddenchrsProcessForPath(directory, allowed))
        EachFiles(directory, revocationList);
    else
        LogProcess::Error(rc::Failed, "The directory of " + directory + " has a commond injection risk.");
    return revocationList;
}

void setCertificates(CURL* curl, const CertificateSettings& settings, const std::string& ca,
                     const std::string& client) {
    std::string keyPassword;
    if (ZARVOAESCipher::decryptEx(settings.keyPassword, keyPassword) != 0)
        LogProcess::Error(rc::Failed, "Pwd decryption failed");
    // Curl copies string options, so the plain password can be wiped at once and the local paths
    // may go out of scope before the transfer.
    curl_easy_setopt(curl, CURLOPT_KEYPASSWD, keyPassword.c_str());
    wipeString(keyPassword);
    curl_easy_setopt(curl, CURLOPT_SSLCERT, client.c_str());
    // A P12 file holds the certificate together with its private key, so no separate key file is
    // set.
    curl_easy_setopt(curl, CURLOPT_SSLCERTTYPE, "P12");
    curl_easy_setopt(curl, CURLOPT_CAINFO, ca.c_str());
    curl_easy_setopt(curl, CURLOPT_SSLVERSION, lowestTlsVersion(settings.version));
    // Only the exact text "false" turns reuse off; an empty or any other value leaves it on.
    curl_easy_setopt(curl, CURLOPT_SSL_SESSIONID_CACHE, settings.enableSessionReuse == "false" ? 0L : 1L);
    const std::string revocationList = findRevocationList();
    if (!revocationList.empty()) curl_easy_setopt(curl, CURLOPT_CRLFILE, revocationList.c_str());
}

Form makeForm(CURL* curl, const std::string& content) {
    Form form(curl_mime_init(curl));
    curl_mimepart* part = curl_mime_addpart(form.get());
    if (const CURLcode code = curl_mime_name(part, "CONTENT"); code != CURLE_OK)
        LogProcess::Error(code, "Failed to add mime_name");
    // Curl copies the data here, and the given size keeps it from stopping at a zero byte.
    if (const CURLcode code = curl_mime_data(part, content.data(), content.size()); code != CURLE_OK)
        LogProcess::Error(code, "Failed to add mime_data");
    return form;
}

} // namespace

CPMHttpZOVKClient& CPMHttpZOVKClient::getInstance() {
    // Created on first use, and C++ guarantees that this happens once even when threads call at
    // the same time.
    static CPMHttpZOVKClient instance;
    return instance;
}

CPMHttpZOVKClient::CPMHttpZOVKClient() {
    resetUserName();
    parseQorvaneCertConfig();
}

void CPMHttpZOVKClient::setServerUrl(const std::string& url) { m_serverUrl = url; }

// Reads the credentials again. The password stays encrypted in the member and is decrypted only
// for a login.
int CPMHttpZOVKClient::resetUserName() {
    m_userName = ZarvoGetResString("ZOVK_USER_NAME");
    m_password = ZarvoGetResString("ZOVK_PWD");
    return 0;
}

void CPMHttpZOVKClient::parseQorvaneCertConfig() {
    const _TraceFunction trace;
    const std::string directory = solutionDirectory();
    const std::string certificateFile = directory + "/certificateConfig.xml", optionFile = directory + "/option.xml";
    LogProcess::Info("ssl CertConf File path " + certificateFile);
    LogProcess::Info("ssl SSLOpt File path " + optionFile);
    // Set before the files are read so that a version from the option file replaces it. The paths
    // further down depend on what was read and must come after it.
    m_certificates.version = "TLSv1";
    m_certificates.read(certificateFile, optionFile);
    m_caCertificate = m_certificates.caPath(directory);
    m_clientCertificate = m_certificates.clientPath(directory);
    LogProcess::Info("ssl CACert File path " + m_caCertificate);
    LogProcess::Info("ssl cert File path " + m_clientCertificate);
}

// The session value becomes part of the URL, so a URL built before a login is outdated after it.
// Before the first login the parameter is empty.
std::string CPMHttpZOVKClient::buildRequestUrl(int operType) const {
    return m_serverUrl + "/rest/qorvane/app-nbi/config" +
           (operType == rsaKeyOperation ? "/Qorvane/pms/getrsapublickey" : "/pm/instance") +
           std::string(sessionParameter) + m_session.roaRand;
}

// Makes one transfer and returns the HTTP status, or noTransfer if there was no complete answer.
// The body of any answer, error pages included, goes to the sink through the take function, so the
// caller must judge the status before using it.
long CPMHttpZOVKClient::sendHTTPSRequest(int operType, const std::string& url, const std::string& body, int timeout,
                                         Take take, void* sink, double* size) const {
    const _TraceFunction trace;
    const Curl curl(curl_easy_init());
    if (!curl) {
        LogProcess::Warn("curl_easy_init() error.");
        return noTransfer;
    }
    // The URL is cut before the session value to keep that out of the log. The login URL has no
    // such part: find() then returns npos and the whole URL is logged.
    LogProcess::Info("JSON URL :" + url.substr(0, url.find(sessionParameter)) + " - Operation Type : " +
                     std::to_string(operType) + " - " + PMHTTPCmd::getOperTypeDescription(operType));

    Headers headers(curl_slist_append(nullptr, ("operType:" + std::to_string(operType)).c_str()));
    const std::string& session = m_session.accessSession;
    // Appending to an existing list returns the same head, so the result need not be stored.
    curl_slist_append(headers.get(), ("Cookie: JSESSIONID=" + session + ";accessSession=" + session).c_str());
    curl_easy_setopt(curl.get(), CURLOPT_HTTPHEADER, headers.get());

    // Declared outside the branch because curl keeps only a pointer to the form, which must exist
    // until the transfer is over.
    Form form;
    if (operType == loginOperation) {
        curl_easy_setopt(curl.get(), CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(body.size()));
        // Unlike other strings, this one is not copied by curl; the body must stay unchanged until
        // the transfer ends. Its length is set above so that curl does not have to look for a
        // terminating zero.
        curl_easy_setopt(curl.get(), CURLOPT_POSTFIELDS, body.c_str());
    } else {
        form = makeForm(curl.get(), body);
        curl_easy_setopt(curl.get(), CURLOPT_MIMEPOST, form.get());
    }

    setCertificates(curl.get(), m_certificates, m_caCertificate, m_clientCertificate);
    // Curl writes here during the transfer and may leave it alone on an error, so it starts empty
    // and is logged only if something was written.
    char reason[CURL_ERROR_SIZE] = "";
    curl_easy_setopt(curl.get(), CURLOPT_URL, url.c_str());
    // Any other scheme in the configured server URL makes the transfer fail.
    curl_easy_setopt(curl.get(), CURLOPT_PROTOCOLS_STR, "https");
    // The limit in seconds covers the whole transfer, connecting included; 0 would mean no limit.
    curl_easy_setopt(curl.get(), CURLOPT_TIMEOUT, static_cast<long>(timeout));
    // Keeps curl from using signals for timeouts, which would disturb a program with several
    // threads.
    curl_easy_setopt(curl.get(), CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(curl.get(), CURLOPT_ERRORBUFFER, reason);
    // Without this curl would not call isOver, and neither the size limit nor a shutdown would
    // stop a transfer.
    curl_easy_setopt(curl.get(), CURLOPT_NOPROGRESS, 0L);
    curl_easy_setopt(curl.get(), CURLOPT_XFERINFOFUNCTION, isOver);
    curl_easy_setopt(curl.get(), CURLOPT_WRITEFUNCTION, take);
    curl_easy_setopt(curl.get(), CURLOPT_WRITEDATA, sink);

    if (const CURLcode code = curl_easy_perform(curl.get()); code != CURLE_OK) {
        LogProcess::Warn("execute curl_easy_perform for curl failed. ErrCode : " + std::to_string(code));
        if (*reason) LogProcess::Warn(reason);
        return noTransfer;
    }
    // An HTTP error such as 403 still counts as a completed transfer for curl, so it arrives here
    // as a status.
    long status = noTransfer;
    curl_easy_getinfo(curl.get(), CURLINFO_RESPONSE_CODE, &status);
    LogProcess::Warn("HTTP response code: " + std::to_string(status));
    curl_off_t received = 0;
    // The size is stored for every completed answer, even an error page; a repeated request then
    // overwrites it. After a failed transfer it keeps its old value.
    if (size != nullptr && curl_easy_getinfo(curl.get(), CURLINFO_SIZE_DOWNLOAD_T, &received) == CURLE_OK) {
        *size = static_cast<double>(received);
        LogProcess::Warn("File size : " + std::to_string(received));
    }
    return status;
}

// Fills the session only when it returns 0, so the caller's stored session survives a failed
// login.
int CPMHttpZOVKClient::performZOVKLogin(int timeout, StLoginSessionInfo& session) {
    if (m_userName.empty() || m_password.empty()) {
        LogProcess::Warn("Incorrect configuration");
        return 1;
    }
    std::string password, reply;
    if (const int result = ZARVOAESCipher::decryptEx(m_password, password); result != 0) {
        LogProcess::Error(rc::Failed, "Pwd decryption failed");
        return result;
    }
    // Adds the quotes and escapes the content: a"b becomes "a\"b". The result is another copy of
    // the password and has to be wiped too.
    std::string value = Json::valueToQuotedString(password.c_str());
    std::string body = R"({"grantType": "password", "userName": )" + Json::valueToQuotedString(m_userName.c_str()) +
                       R"(, "value": )" + value + "}";
    const long status = sendHTTPSRequest(loginOperation, m_serverUrl, body, timeout, PMHTTPCmd::parseJson, &reply);
    // This has to wait until the transfer is over, because curl reads the body directly from this
    // string.
    for (std::string* secret : {&password, &value, &body}) wipeString(*secret);

    if (!isDone(status)) {
        LogProcess::Warn(status == noTransfer ? "Failed to perform ZOVK login" : "ZOVK Login Failed");
        return 1;
    }
    LogProcess::Warn("ZOVK Login was successful");
    Json::Value document;
    if (parseResponse(reply, document) != 0) {
        LogProcess::Warn("Failed to parse response");
        return 1;
    }
    JsonTransferImpl::getInstance().transfer(document, session);
    return 0;
}

void CPMHttpZOVKClient::saveSessionInfo(const StLoginSessionInfo& session) {
    m_session = session;
    LogProcess::Warn("New session info saved");
}

int CPMHttpZOVKClient::sendWithSession(int operType, int timeout, const Send& send) {
    long status = send(buildRequestUrl(operType));
    if (status != noTransfer && !isDone(status)) LogProcess::Warn("Trying for new session");
    // The login is tried at most once: after a refusal, a successful login and a second refusal,
    // the second status goes straight to the checks below and the result is 1.
    if (isSessionRefused(status)) {
        StLoginSessionInfo session;
        if (const int result = performZOVKLogin(timeout, session); result != 0)
            return failure(result, "ZOVK Login failed");
        saveSessionInfo(session);
        // The URL must be built again here, since it contains the value of the session just saved.
        status = send(buildRequestUrl(operType));
    }
    if (isDone(status)) {
        LogProcess::Warn("Request executed successfully");
        return 0;
    }
    // Lets callers tell that the key service is not available, as opposed to a general failure.
    // For other operations the same statuses give 1.
    if (operType == rsaKeyOperation && (status == 404 || status == 502)) return rc::NoKeyService;
    LogProcess::Warn(status == noTransfer ? "Failed to send HTTPS request" : "Unknown failure occured");
    return 1;
}

int CPMHttpZOVKClient::performHTTPSRequest(int operType, const Json::Value& request, Json::Value& response,
                                           int timeout) {
    const std::lock_guard lock(m_requestLock);
    const std::string body = Json::writeString(Json::StreamWriterBuilder(), request);
    std::string reply;
    const int result = sendWithSession(operType, timeout, [&](const std::string& url) {
        // Removes the page of a refused request, so that the repeated one is parsed and logged on
        // its own.
        reply.clear();
        const long status = sendHTTPSRequest(operType, url, body, timeout, PMHTTPCmd::parseJson, &reply);
        if (status != noTransfer && !PMHTTPCmd::isSecretReply(operType)) LogProcess::Warn(reply);
        return status;
    });
    if (result == rc::NoKeyService) LogProcess::Info("strRespData : " + reply);
    // A reply that is not valid JSON turns an HTTP success into a 1. After a failed request the
    // response is not touched.
    return result == 0 ? parseResponse(reply, response) : result;
}

int CPMHttpZOVKClient::performHTTPSRequestForNBIFile(int operType, const Json::Value& request, double* size,
                                                     int timeout, const std::string& zipFile) {
    const std::lock_guard lock(m_requestLock);
    const std::string body = Json::writeString(Json::StreamWriterBuilder(), request);
    // Kept outside the function because the result reports the exact status, 200 or 202, which
    // sendWithSession reduces to 0.
    long status = 0;
    const int result = sendWithSession(operType, timeout, [&](const std::string& url) {
        LogProcess::Debug("NBI zip file in request is -  " + zipFile);
        // Opening with "wb" empties the file, so a repeated request does not append to the refusal
        // page.
        std::FILE* file = std::fopen(zipFile.c_str(), "wb");
        if (file == nullptr) {
            LogProcess::Warn("Fail to create NBI zip file ! - " + zipFile);
            // Nothing was sent. A 0 is neither a success nor a refusal, so no login follows and
            // the caller gets 1.
            return 0L;
        }
        status = sendHTTPSRequest(operType, url, body, timeout, PMHTTPCmd::writeFileCallback, file, size);
        // Closing writes out the buffered rest and can fail, for example on a full disk. The file
        // is then incomplete despite a good status, so this check must come before the one that
        // removes it.
        if (std::fclose(file) != 0) status = noTransfer;
        if (!isDone(status)) std::remove(zipFile.c_str()); // an error page or an incomplete file
        return status;
    });
    // A success is 200 or 202 here and not 0 as in the method above; callers must not test for 0.
    return result == 0 ? static_cast<int>(status) : result;
}
