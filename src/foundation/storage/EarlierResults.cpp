#include "foundation/storage/EarlierResults.h"

#include "engine/base/Log.h"

#include <fmt/format.h>

namespace lumora {

namespace fs = std::filesystem;

/// A tour may have the same name as a folder with results.
static bool HoldsTour(const Path& folder) {
    return std::ranges::any_of(fs::recursive_directory_iterator(folder),
                               [](auto& entry) { return entry.path().extension() == ".xml"; });
}

/// "Report-2.html" beside "Report.html".
static Path FreeName(const Path& wanted) {
    Path free = wanted;
    for (int number = 2; fs::exists(free); number++)
        free.replace_filename(fmt::format("{}-{}{}", wanted.stem().string(), number, wanted.extension().string()));
    return free;
}

static void MoveFile(const Path& from, const Path& to) {
    fs::create_directories(to.parent_path());
    std::error_code otherDisk, full, ignored;
    fs::rename(from, to, otherDisk);
    if (!otherDisk) return;
    fs::copy_file(from, to, full);
    // A part of a file would keep out the whole one later. And one that can't be removed has been taken over, too.
    fs::remove(full ? to : from, ignored);
    if (full) throw fs::filesystem_error("copy", from, full);
}

/// Files whose names are taken stay where they are, unless they are renamed.
static void TakeOver(const Path& from, const Path& to, bool renames = false) {
    if (!fs::is_directory(fs::symlink_status(from)) || HoldsTour(from)) return;
    std::vector<Path> files;
    for (auto& entry : fs::recursive_directory_iterator(from))
        if (entry.is_regular_file()) files.push_back(entry);
    for (const Path& file : files) {
        Path target = to / file.lexically_relative(from);
        if (renames) target = FreeName(target);
        if (!fs::exists(target)) MoveFile(file, target);
    }
    if (std::ranges::none_of(fs::recursive_directory_iterator(from), [](auto& entry) { return !entry.is_directory(); }))
        fs::remove_all(from);
    Log::Info("[TakeOverResults] {} now lies in {}", from.string(), to.string());
}

bool TakeOverResults(const Path& from, const Path& to) {
    std::error_code problem;
    if (from.empty() || fs::equivalent(from, to, problem)) return true;
    try {
        for (auto* name : {"QuizState", "LearningRecords", "Reports/Unsent"}) TakeOver(from / name, to / name);
        // A folder for tours may be one for documents, too. This file tells that the player has written its reports.
        if (fs::exists(from / "LastReport.json")) {
            TakeOver(from / "Reports", to / "Reports", true);
            fs::remove(from / "LastReport.json", problem);
        }
        return true;
    } catch (const std::exception& error) {
        Log::Error("[TakeOverResults] Some results stay in {}: {}", from.string(), FailureOf(error));
        return false;
    }
}

} // namespace lumora
