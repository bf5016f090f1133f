/*
 * Builds ZIP archives in memory and lists the files of a folder as text that is easy to compare.
 * ZipOf writes headers and contents in one pass while it collects the directory, which must follow
 * them.
 */
#pragma once

#include "engine/base/Files.h"

#include <optional>
#include <string>
#include <vector>

namespace lumora {

/// A file in an archive that a test writes byte by byte, so that the archive may contain wrong data.
struct ArchivedFile {
    std::string name, content;
    uint16_t method = 0, flags = 0;
    // Replaces the unpacked size in both headers. The content is stored as given, whatever the
    // method says.
    std::optional<uint32_t> declaredSize;
    uint32_t mode = 0100644;
};

inline std::string ZipOf(const std::vector<ArchivedFile>& files) {
    auto number = [](uint64_t value, int bytes) { return std::string(reinterpret_cast<char*>(&value), size_t(bytes)); };
    std::string data, directory;
    for (auto& file : files) {
        uint32_t crc = ~0u;
        for (unsigned char byte : file.content) {
            crc ^= byte;
            for (int bit = 0; bit < 8; bit++) crc = crc >> 1 ^ (crc & 1 ? 0xedb88320 : 0);
        }
        std::string head = number(20, 2) + number(file.flags, 2) + number(file.method, 2) + number(0x210000, 4) +
                           number(~crc, 4) + number(file.content.size(), 4) +
                           number(file.declaredSize.value_or(file.content.size()), 4) + number(file.name.size(), 2) +
                           number(0, 2);
        // This must come before data grows, because data.size() is the offset of this file's local
        // header. After a first file with a name of 1 byte and a content of 5, the second starts
        // at 30 + 1 + 5 = 36.
        directory += "PK\1\2" + number(0x314, 2) + head + number(0, 6) + number(file.mode << 16, 4) +
                     number(data.size(), 4) + file.name;
        data += "PK\3\4" + head + file.name + file.content;
    }
    return data + directory + "PK\5\6" + number(0, 4) + number(files.size(), 2) + number(files.size(), 2) +
           number(directory.size(), 4) + number(data.size(), 4) + number(0, 2);
}

/// "name=content" for each file below the folder, in order.
inline std::vector<std::string> FilesBelow(const Path& folder) {
    std::vector<std::string> files;
    // With an error code, a missing folder gives an empty list instead of an exception.
    std::error_code problem;
    for (auto& entry : std::filesystem::recursive_directory_iterator(folder, problem))
        if (!entry.is_directory())
            files.push_back(entry.path().lexically_relative(folder).string() + "=" + ReadFile(entry).value_or("?"));
    std::ranges::sort(files);
    return files;
}

} // namespace lumora
