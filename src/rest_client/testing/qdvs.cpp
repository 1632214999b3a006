#include "rest_client/testing/qdvs.h"

#include "files/vyk.h"
#include "json_helpers/json_utils.h"
#include "pm_common/settings.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <chrono>
#include <cstdlib>
#include <stdexcept>
#include <thread>

namespace fs = std::filesystem;

namespace {

// Creates a CA, certificates for server and client, and an empty revocation list.
constexpr const char* makeCertificates = R"(set -e; cd "$PM_ROOT/share/solution"
certify() {
    name=$1; shift
    openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -days 2 -subj "/CN=$name" \
        -keyout "$name.key" -out "$name.pem" "$@" 2>/dev/null
}
mkdir -p trust/PEM keyStore/PFX crl
certify ca
for name in server client; do
    certify $name -CA ca.pem -CAkey ca.key -addext subjectAltName=IP:127.0.0.1 -addext basicConstraints=critical,CA:FALSE
done
cat server.key >> server.pem
cp ca.pem trust/PEM/trust.cer
openssl pkcs12 -export -in client.pem -inkey client.key -passout pass:key-pass -out keyStore/PFX/client.p12
: > index.txt
printf '%s\n' '[ca]' default_ca=test '[test]' database=index.txt default_md=sha256 default_crl_days=2 > ca.cnf
openssl ca -config ca.cnf -keyfile ca.key -cert ca.pem -gencrl -out crl/list.pem 2>/dev/null
)";

std::string encrypted(const std::string& plain) {
    std::string stored;
    CPMSCommonFunctions::encryptPassword(plain, stored);
    return stored;
}

} // namespace

Qdvs& Qdvs::instance() {
    static Qdvs qdvs;
    return qdvs;
}

Qdvs::Qdvs() {
    const fs::path solution = root / "share/solution";
    fs::create_directories(solution);
    if (VYK::init() != 0 || std::system(makeCertificates) != 0) throw std::runtime_error("no certificates");

    const std::string command = "exec python3 " PM_SOURCE_DIR "/src/rest_client/testing/https_server.py " +
                                (solution / "server.pem").string() + " " + (solution / "ca.pem").string() + " " +
                                (root / "port").string() + " " + (root / "requests").string();
    m_server = ::popen(command.c_str(), "w");
    while (!(std::ifstream(root / "port") >> m_port)) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    m_requests.open(root / "requests");

    std::ofstream(root / "etc/platform.json")
        << R"({"restGateway": ")" << url() << R"(", "restGatewayCa": )" << solution / "ca.pem"
        << "}";
    std::ofstream(solution / "certificateConfig.xml")
        << R"(<conf><DESC name="certificates"/><DESC name="keyStore"><PARAS name="client"><PARAS name="all">)"
        << R"(<PARA name="keyPassword" value=")" << encrypted("key-pass") << R"("/></PARAS></PARAS></DESC></conf>)";
    std::ofstream(solution / "option.xml")
        << R"(<conf><DESC name="options"><PARAS name="all"><PARA name="version" value="TLSv1.2"/></PARAS></DESC></conf>)";
    std::ofstream(root / "etc/test.res") << "ZOVK_USER_NAME = " << user << "\nZOVK_PWD = " << encrypted(password)
                                         << "\n";
    CResourceFileManager::getInstance()->addResourceFile(root / "etc/test.res");
}

Qdvs::~Qdvs() { ::pclose(m_server); }

void Qdvs::send(const Json::Value& answer) {
    std::fputs(JsonUtils::ToText(answer).c_str(), m_server);
    std::fflush(m_server);
}

void Qdvs::willAnswer(const std::string& body, int status) {
    Json::Value answer;
    answer["body"] = body;
    answer["status"] = status;
    send(answer);
}

void Qdvs::willStall(int seconds) {
    Json::Value answer;
    answer["stall"] = seconds;
    send(answer);
}

void Qdvs::willCut(const std::string& body, int bytes) {
    Json::Value answer;
    answer["body"] = body;
    answer["cut"] = bytes;
    send(answer);
}

std::vector<Json::Value> Qdvs::takeRequests() {
    std::vector<Json::Value> requests;
    m_requests.clear(); // the file may have grown since the last call
    for (std::string line; std::getline(m_requests, line);) JsonUtils::ParseToJson(requests.emplace_back(), line);
    return requests;
}
