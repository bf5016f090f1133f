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
    /// Relative, with "/" between its names and none at the end. It can't lead out of a folder.
    std::string name;
    /// Unpacked, as the archive declares it. No more is ever read.
    uint64_t size = 0;
    bool isFolder = false;
    uint64_t index = 0;
};

/// An archive that is open for reading. All of it throws ZipException. One thread at a time.
class ZipArchive {
public:
    /// Refuses the whole archive when one entry is encrypted, packed in a foreign way or named unsafely.
    explicit ZipArchive(const Path& file);

    /// Links are left out.
    const std::vector<ZipEntry>& Entries() const { return entries; }
    uint64_t UnpackedSize() const;
    /// Hands the entry over piece by piece, each of them in `buffer`.
    void Read(const ZipEntry& entry, std::span<char> buffer, bool verifyCrc,
              const std::function<void(std::string_view)>& take);

private:
    void List(uint64_t index);

    std::unique_ptr<zip, void (*)(zip*)> archive;
    std::vector<ZipEntry> entries;
};

} // namespace lumora
