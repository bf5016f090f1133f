#pragma once

#include "LUMO-Zip/ZipException.h"
#include "engine/base/Files.h"

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

struct zip;

namespace lumora {

struct ZipEntry {
    /// A relative path, with "/" between its names and none at the end. It can't lead out of a folder.
    std::string name;
    /// The unpacked size, as the archive declares it. No more than that is ever read.
    uint64_t size = 0;
    bool isFolder = false;
    uint64_t index = 0;
};

/// An archive that is open for reading. Every call may throw ZipException. One thread at a time.
class ZipArchive {
public:
    /// Refuses the whole archive when one entry is encrypted, packed in a foreign way or named unsafely.
    explicit ZipArchive(const Path& file);

    /// The archive's entries, without links.
    const std::vector<ZipEntry>& Entries() const { return entries; }
    uint64_t UnpackedSize() const;
    /// Hands the entry to `take` piece by piece, using `buffer`.
    void Read(const ZipEntry& entry, std::span<char> buffer, bool verifyCrc,
              const std::function<void(std::string_view)>& take);

private:
    /// The entries' names as they are written, by index.
    std::vector<std::string> Names() const;
    /// What the archive's XML files say, to find out how names are written.
    std::string Texts() const;
    void List(uint64_t index, const std::string& written);

    std::unique_ptr<zip, void (*)(zip*)> archive;
    std::vector<ZipEntry> entries;
};

} // namespace lumora
