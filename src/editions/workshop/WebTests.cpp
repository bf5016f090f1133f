/*
 * Times two downloads of the same address, one after the other, and reports each as passed or
 * failed. The first goes through the program's own HTTP layer, the second through a plain blocking
 * client on a worker. Both write their progress through one function, which feeds the log, the
 * text on display and a file.
 */
#include "editions/workshop/WebTests.h"

#include "content/SimpleTcpServer.h"
#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/base/Workers.h"
#include "engine/net/Http.h"

#include <httplib.h>

#include <fstream>
#include <stdexcept>

namespace lumora {

/// Throws the reason if the download fails.
static bool FetchPlainly(const std::string& address) {
    constexpr int longestWait = 10;
    if (!Http::MayReach(address)) throw std::runtime_error("This program may not ask that server");
    size_t path = std::min(address.find('/', address.find("://") + 3), address.size());
    httplib::Client client(address.substr(0, path));
    client.set_connection_timeout(longestWait);
    // When redirects are not followed, an answer such as 302 reaches the status test below and is
    // thrown as an error.
    client.set_follow_location(!Http::KeptToThisMachine());
    auto answer = client.Get(path < address.size() ? address.substr(path) : "/");
    if (!answer) throw std::runtime_error(httplib::to_string(answer.error()));
    if (answer->status >= 300) throw std::runtime_error(fmt::format("{}: {}", answer->status, answer->reason));
    return true;
}

Routine WebTests::RunTest() {
    constexpr double pause = 5;
    // WriteLog shows its messages here, so this must exist until both downloads are over.
    logTxt = std::make_unique<ProbeText>(GetObject());
    std::string address = SimpleTcpServer::GetLocalUrl(xmlUrl);
    co_await GetDataXmlGet(address);
    co_await Seconds(pause);
    co_await GetDataXmlAsync(address);
    logTxt.reset(); // the results replace it
}

Routine WebTests::GetDataXmlGet(std::string serverUrl) {
    WriteLog(fmt::format("[Orvex] Http started at app time: {:.3f}", Time::Now()));
    double start = Time::Real();
    HttpResponse answer = co_await Http::Get(Address::OfProgram(serverUrl));
    if (!answer.Ok()) co_return OnClientDataError(answer.error.ForLog(), serverUrl);
    WriteLog(fmt::format("[Orvex] Http received in: {:.3f}", Time::Real() - start));
    Pass();
}

Routine WebTests::GetDataXmlAsync(std::string serverUrl) {
    WriteLog(fmt::format("[Orvex] TourData async requested at app time: {:.3f}", Time::Now()));
    double start = Time::Real();
    // The client blocks, so it runs on a worker with its own copy of the address.
    auto answer = co_await Workers::Run([serverUrl](std::stop_token) { return FetchPlainly(serverUrl); });
    if (!answer) co_return OnClientDataError(answer.error.ForLog(), serverUrl);
    WriteLog(fmt::format("[Orvex] HttpRequest received in: {:.3f}", Time::Real() - start));
    Pass();
}

void WebTests::OnClientDataError(std::string_view error, std::string_view serverUrl) {
    std::string what = fmt::format("{} for: {}", error, WithoutSecrets(SimpleTcpServer::WithoutToken(serverUrl)));
    WriteLog("[Orvex] OnClientDataError: " + what);
    Fail(std::move(what));
}

void WebTests::WriteLog(std::string message) {
    Log::Info("{}", message);
    // The display leaves out the tag, so a message must contain "] ": "[Orvex] Http received" is
    // shown as "Http received". The log and the file get it whole.
    logTxt->Show(message.substr(message.find("] ") + 2));
    std::error_code ignored;
    std::filesystem::create_directories(Folder(), ignored);
    std::ofstream(Folder() / "testlog.txt", std::ios::app) << message << '\n';
}

} // namespace lumora
