#include "engine/net/LocalFile.h"

#include "engine/base/Texts.h"

#include <glib.h>

#include <algorithm>

namespace lumora {

namespace {

bool Exists(const Path& path) {
    std::error_code problem;
    return std::filesystem::exists(path, problem);
}

/// The same for all spellings of a name: letter case, and accents as one letter or two.
std::string SpellingKey(const std::string& name) {
    if (std::ranges::all_of(name, [](unsigned char letter) { return letter < 0x80; })) return LowerAscii(name);
    return IsUtf8(name) ? Lower(WithJoinedAccents(name)) : name;
}

/// The existing path that matches this one in any spelling. From the first name without a match on, the path stays as
/// it is written.
Path InAnySpelling(const Path& path) {
    Path found;
    std::error_code problem;
    for (const Path& name : path) {
        Path next = found / name;
        if (!Exists(next))
            for (std::filesystem::directory_iterator entry(found, problem), end; entry != end; entry.increment(problem))
                if (SpellingKey(entry->path().filename().string()) == SpellingKey(name.string())) next = entry->path();
        found = next;
    }
    return found;
}

/// What the path may mean, in the order in which it is tried: as it is written, and as a browser reads it.
std::vector<std::string> Readings(const std::string& written) {
    std::vector<std::string> readings{written};
    auto add = [&readings](std::string reading) {
        if (std::ranges::find(readings, reading) == readings.end()) readings.push_back(std::move(reading));
    };
    std::string slashes = written;
    std::ranges::replace(slashes, '\\', '/');
    add(slashes);
    add(UnescapeUrl(written));
    add(UnescapeUrl(slashes));
    // A folder may have "#" or "?" in its name, too, and so may a file before its query.
    for (size_t mark = slashes.find_last_of("?#"); mark != slashes.npos && mark > 0;
         mark = slashes.find_last_of("?#", mark - 1)) {
        add(slashes.substr(0, mark));
        add(UnescapeUrl(slashes.substr(0, mark)));
    }
    return readings;
}

} // namespace

std::string WithJoinedAccents(std::string_view name) {
    char* joined = g_utf8_normalize(name.data(), gssize(name.size()), G_NORMALIZE_DEFAULT_COMPOSE);
    std::string result(joined ? joined : name);
    g_free(joined);
    return result;
}

Path FindLocalFile(std::string_view path) {
    std::string written(path);
    if (written.find('\0') == written.npos && Exists(written)) return written;
    std::vector<std::string> readings = Readings(written);
    // The system would take such a path to end at the zero byte.
    if (std::ranges::any_of(readings, [](auto& reading) { return reading.find('\0') != reading.npos; })) return {};
    for (auto& reading : readings)
        if (Exists(reading)) return reading;
    for (auto& reading : readings)
        if (Path found = InAnySpelling(reading); Exists(found)) {
            if (onOtherSpelling) onOtherSpelling(reading, found);
            return found;
        }
    return written;
}

} // namespace lumora
