#pragma once

#include "LUMO-Zip/ZipArchive.h"

#include <stop_token>

namespace lumora {

struct ZipExtractOptions {
    /// Only this folder of the archive is unpacked, and without its name; empty: all.
    std::string OnlyFolder;
    bool VerifyCrc = true;
    /// Off: a file that the target has already stays as it is.
    bool Overwrite = true;
    /// On: nothing stays of the target's old content.
    bool ReplaceTarget = false;
    size_t BufferSize = 1 << 20;
    /// Gets the folder with the unpacked files before it takes the target's place. The function may add to it, or
    /// refuse it by throwing.
    std::function<void(const Path& unpacked)> BeforeMovingIn;
};

struct ZipExtractSummary {
    int FilesWritten = 0, FoldersCreated = 0;
    uint64_t BytesWritten = 0;
    /// In seconds.
    double Elapsed = 0;
    bool CrcVerified = false;

    double MegabytesPerSecond() const { return Elapsed > 0 ? double(BytesWritten) / 1048576 / Elapsed : 0; }
};

/// Unpacks and packs on the calling thread, and throws ZipException.
class ZipArchiveService {
public:
    /// Gets the bytes so far, and the bytes in all.
    using ByteProgress = std::function<void(uint64_t, uint64_t)>;

    /// After a failure, a stop or a kill the target is still as it was before.
    static ZipExtractSummary ExtractAll(const Path& zipFile, const Path& targetFolder,
                                        const ZipExtractOptions& options = {}, const ByteProgress& byteProgress = {},
                                        std::stop_token stopToken = {});
    static ZipExtractSummary ExtractAll(ZipArchive& archive, const Path& targetFolder, const ZipExtractOptions& options,
                                        const ByteProgress& byteProgress, std::stop_token stopToken);

    /// The compression level goes from 0, which only stores, to 9. Returns the number of files.
    static int CreateFromFolder(const Path& sourceFolder, const Path& zipFile, int compressionLevel,
                                std::stop_token stopToken = {});
};

} // namespace lumora
