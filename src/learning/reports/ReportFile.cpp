#include "learning/reports/ReportFile.h"

#include "engine/base/Texts.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/StorageManager.h"
#include "foundation/values/TimeTexts.h"

#include <fmt/format.h>

namespace lumora {

static std::string ReportNamePart(std::string_view pattern, ReportReader reader) {
    // With three bytes for each letter, a date and an ending, the name still fits the limits of disks.
    constexpr size_t mostLetters = 64;
    std::string name = FormatForReport(pattern, reader);
    std::erase_if(name, [](unsigned char letter) { return letter < ' '; });
    return RemoveInvalidFileNameChars(CutUtf16(name, mostLetters));
}

Path ReportFile::UsualFolder() { return Path(StorageManager::configPath) / "Reports"; }

ReportFile::ReportFile(std::string_view pattern, std::string_view extension, ReportReader reader, Path below)
    : reader(reader), folder(std::move(below)), file(folder) {
    std::vector<std::string> parts = Split(Replace(std::string(pattern), "\\", "/"), "/");
    std::string name = parts.back();
    parts.pop_back();
    if (!parts.empty() && EqualsIgnoringCase(parts.front(), folder.filename().string())) parts.erase(parts.begin());
    for (const std::string& part : parts)
        if (std::string within = ReportNamePart(part, reader); !within.empty()) file /= within;
    if (EndsWithIgnoringCase(name, extension)) name.resize(name.size() - extension.size());
    name = ReportNamePart(name, reader);
    // A file whose name begins with a dot would be hidden.
    name.erase(0, name.find_first_not_of(". "));
    file /= (name.empty() ? "Report" : name) + std::string(extension);
}

const Path& ReportFile::Allowed() const {
    if (!IsPathAllowed(file.string(), folder.string()))
        throw std::runtime_error(fmt::format("\"{}\" lies outside the folder for reports", file.string()));
    return file;
}

static Path WithSuffix(const Path& file, std::string_view suffix) {
    return file.parent_path() / fmt::format("{}-{}{}", file.stem().string(), suffix, file.extension().string());
}

Path ReportFile::Numbered(int number) const {
    return number == 1 ? Allowed() : WithSuffix(Allowed(), std::to_string(number));
}

Path ReportFile::FirstFree() const {
    int number = 1;
    while (std::filesystem::exists(Numbered(number))) number++;
    return Numbered(number);
}

void ReportFile::MoveAside() const {
    auto written = std::chrono::file_clock::to_sys(std::filesystem::last_write_time(file));
    ReportFile older = *this;
    older.file = WithSuffix(file, FormatTime("%Y-%m-%d-%H%M%S", time_point_cast<WallTime::duration>(written)));
    std::filesystem::rename(file, older.FirstFree());
}

Path ReportFile::MakeRoom(const Report& settings, const Path& ownEarlier) const {
    if (reader == ReportReader::Other || !std::filesystem::exists(Allowed())) return file;
    if (!settings.fileoverwrite && !settings.fileincrement)
        throw std::runtime_error(fmt::format("\"{}\" is there already, and may not be replaced", file.string()));
    if (!settings.fileoverwrite) return FirstFree();
    if (file != ownEarlier) MoveAside();
    return file;
}

} // namespace lumora
