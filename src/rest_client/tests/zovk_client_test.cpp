/*
 * Runs the session client against the scripted HTTPS server and checks what it sends, returns,
 * logs and leaves on disk. Answers are used up in the order they are queued, so a test that
 * provokes a login queues the refusal, the login answer and the answer to the repeated request.
 * The certificate test changes files of the shared server directory and has to restore them for
 * later tests. The last test needs no server answers: it reads certificate settings from XML files
 * it writes itself.
 */
#include "rest_client/zovk_client.h"

#include "json_helpers/json_utils.h"
#include "rest_client/json_http_client.h"
#include "rest_client/parse_cert_xml.h"
#include "rest_client/testing/qdvs.h"
#include "tracelog/log_capture.h"

#include <gtest/gtest.h>

#include <fstream>

namespace fs = std::filesystem;

namespace {

constexpr const char* newSession = R"({"roaRand":"rand-secret","accessSession":"session-secret"})";

class ZovkClient : public testing::Test {
protected:
    ZovkClient() {
        qdvs.takeRequests();
        client.setServerUrl(qdvs.url());
    }
    // The start value of reply lets a test see that a failed request has not written to it.
    int request(int operType, int timeout = 20) {
        reply = "untouched";
        Json::Value document;
        document["a"] = 1;
        return client.performHTTPSRequest(operType, document, reply, timeout);
    }

    // Declared before the client so that the server instance exists when the client's constructor
    // reads its certificate configuration.
    Qdvs& qdvs = Qdvs::instance();
    CPMHttpZOVKClient client;
    Json::Value reply;
    const LogCapture log{1};
};

TEST_F(ZovkClient, RenewsARejectedSessionOnce) {
    // The three answers serve the refused request, the login and the repeated request. The login's
    // 202 is as good as a 200.
    qdvs.willAnswer("refused", 403);
    qdvs.willAnswer(newSession, 202);
    qdvs.willAnswer(R"({"retCode":0})");
    EXPECT_EQ(request(1), 0);
    EXPECT_EQ(reply, [] {
        Json::Value expected;
        expected["retCode"] = 0;
        return expected;
    }());

    const std::vector<Json::Value> requests = qdvs.takeRequests();
    ASSERT_EQ(requests.size(), 3);
    const std::string path = "/rest/qorvane/app-nbi/config/pm/instance/?roarand=";
    // A new client has no session yet, so the parameter is sent empty.
    EXPECT_EQ(requests[0]["path"], path);
    EXPECT_EQ(requests[0]["client"], "client");
    EXPECT_EQ(requests[0]["headers"]["operType"], "1");
    EXPECT_NE(requests[0]["body"].asString().find("name=\"CONTENT\""), std::string::npos);
    EXPECT_NE(requests[0]["body"].asString().find("\"a\" : 1"), std::string::npos);
    EXPECT_EQ(requests[1]["path"], "/");
    // The password contains a quote and a backslash, which must be escaped for the login body to
    // be valid JSON.
    EXPECT_EQ(requests[1]["body"], R"({"grantType": "password", "userName": "nms", "value": "pass\"w\\ord"})");
    EXPECT_EQ(requests[2]["path"], path + "rand-secret");
    EXPECT_EQ(requests[2]["headers"]["Cookie"], "JSESSIONID=session-secret;accessSession=session-secret");

    // The new session is refused as well. A further login would find no queued answer, and the
    // result has to be 1 after these three requests.
    qdvs.willAnswer("", 403);
    qdvs.willAnswer(newSession);
    qdvs.willAnswer("", 403);
    EXPECT_EQ(request(1), 1) << "no third attempt";
    // The password is looked for both as it is and in its escaped form, since either could reach
    // the log.
    for (const char* secret : {"secret", "pass\\\"w", "pass\"w", "key-pass"}) EXPECT_FALSE(log.has(secret)) << secret;
}

TEST_F(ZovkClient, Failures) {
    // A 404 gives the special code only for operation 0 and a plain 1 otherwise. The 302 leads to
    // a login, whose answer cannot be parsed, so that case alone records two requests.
    const struct {
        int operType, status, result;
        const char *login, *text;
    } cases[] = {{1, 500, 1, nullptr, "Unknown failure occured"},
                 {1, 404, 1, nullptr, "Unknown failure occured"},
                 {0, 404, 0x39000af5, nullptr, "Trying for new session"},
                 {1, 302, 1, "no json", "Failed to parse response"}};
    for (const auto& [operType, status, result, login, text] : cases) {
        qdvs.willAnswer("{}", status);
        if (login != nullptr) qdvs.willAnswer(login);
        EXPECT_EQ(request(operType), result) << status;
        EXPECT_EQ(reply, "untouched");
        EXPECT_TRUE(log.has(text)) << text;
        EXPECT_EQ(qdvs.takeRequests().size(), login != nullptr ? 2 : 1);
    }
    qdvs.willAnswer("", 403);
    // 201 is a success in HTTP, but the client accepts only 200 and 202.
    qdvs.willAnswer(newSession, 201);
    EXPECT_EQ(request(1), 1);
    EXPECT_TRUE(log.has("ZOVK Login Failed"));
    qdvs.willAnswer("no json");
    EXPECT_EQ(request(1), 1);
    qdvs.willCut("{}", 1);
    EXPECT_EQ(request(1), 1);
    qdvs.willStall(2);
    EXPECT_EQ(request(1, 1), 1);
}

TEST_F(ZovkClient, RejectsInvalidCertificates) {
    const fs::path solution = qdvs.root / "share/solution", ca = solution / "trust/PEM/trust.cer";
    qdvs.takeRequests();
    // The client certificate takes the place of the trusted CA, so the server's certificate can no
    // longer be verified. The client picks up the exchanged file without being created anew, as
    // each request sets up its own transfer.
    fs::copy_file(solution / "client.pem", ca, fs::copy_options::overwrite_existing);
    EXPECT_EQ(request(1), 1) << "of another CA";
    fs::copy_file(solution / "ca.pem", ca, fs::copy_options::overwrite_existing);

    const std::string openssl = "cd " + solution.string() + "; openssl ca -config ca.cnf -keyfile ca.key -cert ca.pem ";
    const std::string list = openssl + "-gencrl -out crl/list.pem 2>/dev/null";
    // The && writes a new revocation list only after the revocation has been entered.
    ASSERT_EQ(std::system((openssl + "-revoke server.pem 2>/dev/null && " + list).c_str()), 0);
    EXPECT_EQ(request(1), 1) << "revoked";
    // Emptying the CA's index makes it forget the revocation; the list written next is empty
    // again, so the server is accepted from here on.
    std::ofstream(solution / "index.txt").close();
    ASSERT_EQ(std::system(list.c_str()), 0);

    // Keeps the port and changes only the host name, so the same server is reached under a name
    // its certificate does not cover.
    client.setServerUrl("https://localhost" + qdvs.url().substr(qdvs.url().rfind(':')));
    EXPECT_EQ(request(1), 1) << "of another host";
    // All three attempts ended before an HTTP request was made.
    EXPECT_TRUE(qdvs.takeRequests().empty());
    client.setServerUrl(qdvs.url());
    // The success shows that everything is restored and that the failures came from the changes
    // above.
    qdvs.willAnswer("{}");
    EXPECT_EQ(request(1), 0);
}

TEST_F(ZovkClient, DownloadsOnlyCompleteFiles) {
    const fs::path zip = qdvs.root / "nbi.zip";
    double size = 0;
    const auto download = [&](const fs::path& path) {
        return client.performHTTPSRequestForNBIFile(101, Json::Value(), &size, 20, path);
    };
    // The error page is written to the file first. The repeated request must start the file
    // afresh, which is why the size is 6, the length of "zipped", and nothing of the page remains.
    qdvs.willAnswer("an error page", 403);
    qdvs.willAnswer(newSession);
    qdvs.willAnswer("zipped", 202);
    EXPECT_EQ(download(zip), 202);
    EXPECT_EQ(size, 6);
    EXPECT_EQ(fs::file_size(zip), 6);

    qdvs.willCut("zipped", 3);
    EXPECT_EQ(download(zip), 1);
    EXPECT_FALSE(fs::exists(zip));
    // The directory does not exist, so the file cannot be opened and no answer needs to be queued.
    EXPECT_EQ(download(qdvs.root / "none/nbi.zip"), 1);
    EXPECT_TRUE(log.has("Fail to create NBI zip file ! - "));
}

TEST(Certificates, AreConfiguredInFiles) {
    Qdvs& qdvs = Qdvs::instance();
    const fs::path certificates = qdvs.root / "certificates.xml", options = qdvs.root / "options.xml";
    const auto item = [](const std::string& name, const std::string& value) {
        return "<PARA name='" + name + "' value='" + value + "'/>";
    };
    // Repeated names check which entry counts: of "first", "a.cer" and "b.cer" the last one wins,
    // and for the key store the group "client" is taken, not "server".
    std::ofstream(certificates) << "<conf><DESC name='trust'><PARAS>" << item("file", "first") << "</PARAS></DESC>"
                                << "<DESC name='trust'><PARAS>" << item("type", "old") << "</PARAS><PARAS>"
                                << item("file", "a.cer") << item("file", "b.cer") << item("other", "x")
                                << "</PARAS></DESC><DESC name='keyStore'><PARAS name='server'><G>" << item("file", "s")
                                << "</G></PARAS><PARAS name='client'><G>" << item("file", "c.p12")
                                << "</G></PARAS></DESC></conf>";
    std::ofstream(options) << "<conf><DESC name='options'><PARAS>" << item("version", "TLSv1.3")
                           << "</PARAS></DESC></conf>";
    CertificateSettings settings;
    settings.read(certificates, options);
    EXPECT_EQ(settings.caPath("/d"), "/d/trust/PEM/b.cer");
    EXPECT_EQ(settings.clientPath("/d"), "/d/keyStore/PFX/c.p12");
    EXPECT_EQ(settings.version, "TLSv1.3");

    // The list starts with one item to show that it is cleared even though the file is missing,
    // which is not reported as an error.
    std::list<StNameValue> items(1);
    EXPECT_EQ(CParseCertXml(qdvs.root / "none", options).getCertAttrListNameValue("trust", items), 0);
    EXPECT_TRUE(items.empty());

    fs::create_directories(qdvs.root / "etc/ssl/server");
    fs::copy_file(certificates, qdvs.root / "etc/ssl/server/certificateConfig.xml");
    // The configuration has to be in place before this call. Only the certificate file was copied,
    // so the TLSv1.3 of the options above does not apply.
    const CJsonHttpClient& client = CJsonHttpClient::Instance("https://peer", true);
    EXPECT_EQ(client.caCertificate, qdvs.root / "etc/ssl/server/trust/PEM/b.cer");
    EXPECT_EQ(client.certificates.version, "TLSv1.1");
}

} // namespace
