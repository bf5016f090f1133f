/*
 * Three separate checks of how content is fetched and found. CacheTests loads a file through the
 * cache, at the start or on a developer's command, and FileDownloaderTest fetches one directly and
 * stores it under the name in the answer's header. CubeCellsTracerTester is no self-test: it
 * measures in each frame while it is enabled.
 */
#include "editions/workshop/ContentTests.h"

#include "content/CacheManager.h"
#include "content/SimpleTcpServer.h"
#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/net/Http.h"
#include "foundation/storage/Addresses.h"
#include "panorama/CubeCellsTracer.h"
#include "state/tour/NodeObjects.h"
#include "state/tour/NodeState.h"

namespace lumora {

// CacheTests

std::vector<DeveloperCommand> CacheTests::Commands() {
    return {{fmt::format("Load {} through the cache", url), [this] { Begin(); }}};
}

Routine CacheTests::RunTest() {
    Log::Info("[CacheManager Test Update] Requesting file: {}", url);
    FileRequest request = co_await CacheManager::LoadAsset(
        Address::OfProgram(SimpleTcpServer::GetLocalUrl(url)),
        {.fixedCachePath = fixedCachePath, .preferDownload = preferDownload, .saveToCache = saveToCache});
    if (request.loaded) {
        Log::Info("[CacheManager Test FileLoaded] File: {} Loaded: True", url);
        co_return Pass();
    }
    Log::Error("[CacheManager Test FileLoaded] File not loaded: {} Error: {}", url, request.errorMessage);
    Fail(fmt::format("{}: {}", url, request.errorMessage));
}

// FileDownloaderTest

Routine FileDownloaderTest::RunTest() {
    HttpResponse answer = co_await Http::Get(Address::OfProgram(SimpleTcpServer::GetLocalUrl(zipFileUrl)));
    std::string name = FileNameIn(answer.Header("Content-Disposition")).value_or("DownloadedFile.zip");
    // Has its own folder, because the server chooses the file's name.
    Path file = Folder() / "Downloads" / name;
    // A failure to write lands in the same `error` as one of the download, so the check below
    // covers both.
    if (answer.Ok()) WriteFile(file, answer.body, &answer.error);
    if (answer.error) {
        Log::Error("[FileDownloaderTest] {}", answer.error);
        co_return Fail(answer.error.ForLog());
    }
    Log::Info("File saved to {}", file.string());
    Log::Info("File {} downloaded and saved.", name);
    Pass();
}

// Gives nothing if there is no name, if a quote is left open, or if no permitted character
// remains; the caller then uses its own name. `attachment; filename="a;b.zip"` gives a;b.zip,
// while without quotes the name ends at the semicolon.
std::optional<std::string> FileDownloaderTest::FileNameIn(std::string_view header) {
    constexpr std::string_view key = "filename=";
    // Only the search uses lower case. The position also fits the original header, from which the
    // name is cut with its letters unchanged.
    size_t start = LowerAscii(header).find(key);
    if (start == header.npos) return {};
    std::string_view name = header.substr(start + key.size());
    bool quoted = name.starts_with('"');
    if (quoted) name.remove_prefix(1);
    size_t end = name.find(quoted ? '"' : ';');
    if (quoted && end == name.npos) return {};
    name = Trim(name.substr(0, end));
    // Keeps what follows the last slash of either kind, so "docs/a.zip" becomes a.zip. Without a
    // slash, npos + 1 is 0 and the whole name stays.
    std::string plain = RemoveInvalidFileNameChars(name.substr(name.find_last_of("/\\") + 1));
    return plain.empty() ? std::nullopt : std::optional(plain);
}

// CubeCellsTracerTester

void CubeCellsTracerTester::Update() {
    constexpr double second = 1;
    Camera* camera = Camera::Main();
    Object* cube = NodeObjects::DummyLeft ? NodeObjects::DummyLeft->Child("Panorama") : nullptr;
    if (!camera || !cube || NodeState::currentNodeId.empty()) return;
    CubeLevel level(NodeState::currentNodeId, Eye::Left);
    double start = Time::Real();
    size_t cells = CubeCellsTracer::Trace(*camera, level, *cube).size();
    longest = std::max(longest, Time::Real() - start);
    // Adds up frame times until they reach a second; frames that returned early above do not
    // count.
    if ((sinceReport += Time::UnscaledDelta()) < second) return;
    // Ten places with seven decimals: 0.0012345 seconds print as 00:00:00.0012345.
    std::string time = fmt::format("Time: 00:00:{:010.7f}", longest);
    Log::Info("{}", time);
    text->Show(fmt::format("{}\nTiles in view: {}", time, cells));
    longest = sinceReport = 0;
}

} // namespace lumora
