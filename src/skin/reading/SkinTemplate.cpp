/*
 * Copies the packaged skin template into the data folder and decides which of the two folders is
 * used. A worker fills a folder beside the target, which takes the target's place once it is
 * complete. A stamp with the program's version shows whether a copy is current, and a flag makes
 * later callers wait for a running extraction.
 */
#include "skin/reading/SkinTemplate.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/AppInfo.h"

namespace lumora {

namespace {

constexpr const char* versionStampName = ".version";
bool extractionInFlight = false;

Path PackagedTemplate() { return Folders::Assets() / "skin-template"; }

bool TemplateCopyWanted() {
    const AppSkinSettings& settings = Customization::Get().appSkinSettings;
    return settings.allowSkinTemplateFiles && settings.writeSkinTemplateFiles;
}

/// Returns the number of files; throws an error.
int CopyTemplate(const Path& from, const Path& to, const std::string& version) {
    Failure error;
    auto manifest = ReadFile(from / "manifest.txt", &error);
    if (!manifest) throw Failed(error);
    Path fresh = to.string() + ".new";
    // Files left by an interrupted copy would otherwise end up in the new one.
    std::filesystem::remove_all(fresh);
    int count = 0;
    for (auto& line : Split(*manifest, "\n")) {
        std::string_view name = Trim(line);
        // Blank lines and those that begin with # name no file and aren't counted.
        if (name.empty() || name.starts_with('#')) continue;
        auto file = ReadFile(from / name, &error);
        if (!file || !WriteFile(fresh / name, *file, &error)) throw Failed(error);
        count++;
    }
    if (!WriteFile(fresh / versionStampName, version, &error)) throw Failed(error);
    // A folder can't be renamed onto one that has files in it, so the old copy goes first.
    std::filesystem::remove_all(to);
    std::filesystem::rename(fresh, to);
    return count;
}

} // namespace

Path SkinTemplate::Folder() { return TemplateCopyWanted() && IsExtracted() ? RootPath() : PackagedTemplate(); }

bool SkinTemplate::IsLocked() {
    std::error_code ignored;
    return std::filesystem::exists(RootPath() / ".lock", ignored);
}

bool SkinTemplate::IsExtracted() {
    // A lock counts whatever the stamp says, so the extraction leaves such a folder alone.
    if (IsLocked()) return true;
    auto stamp = ReadFile(RootPath() / versionStampName);
    return stamp && Trim(*stamp) == AppInfo::appVersion;
}

Routine SkinTemplate::EnsureExtractedAsync() {
    // The wait comes before the test, so a second caller sees the finished copy and doesn't make
    // another.
    co_await WaitForExtraction();
    if (!TemplateCopyWanted() || IsExtracted()) co_return;
    extractionInFlight = true;
    // Clears the flag when the routine ends, also after a failed copy; those who wait would
    // otherwise wait forever.
    Subscription landed([] { extractionInFlight = false; });
    // Paths and version are captured by value, so the worker doesn't read the settings itself.
    auto copy = [from = PackagedTemplate(), to = RootPath(), version = AppInfo::appVersion](std::stop_token) {
        return CopyTemplate(from, to, version);
    };
    if (JobResult<int> count = co_await Workers::Run(std::move(copy)))
        Log::Info("[SkinTemplate] Extracted {} file(s) to: {}", *count, RootPath().string());
    else
        Log::Error("[SkinTemplate] The template was not written out: {}", count.error);
}

Wait SkinTemplate::WaitForExtraction() {
    return Until([] { return !extractionInFlight; });
}

} // namespace lumora
