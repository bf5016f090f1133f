/*
 * Unpacks archives into a folder and packs folders into archives. Unpacking fills a staged folder,
 * lets the caller's hook look at it and only then moves it into place, so a failure or a stop
 * before that leaves the target as it was. Packing first only registers the files with the
 * library, which reads them when the archive is closed. Both can be stopped by a token, and errors
 * of the file system reach the caller as ZipException.
 */
#include "LUMO-Zip/ZipArchiveService.h"

#include "LUMO-Zip/StagedFolder.h"
#include "engine/base/FileWriter.h"

#include <chrono>
#include <cstring>
#include <fcntl.h>
#include <unistd.h>
#include <zip.h>

namespace lumora {

namespace {

void EndIfStopped(const std::stop_token& stop) {
    if (stop.stop_requested()) throw ZipException(ZipErrorKind::Cancelled, "Cancelled");
}

/// Writes a file without caches and without waiting for the disk: the folder around it is staged.
class UnpackedFile {
public:
    // A second entry of the same name empties the file and writes it anew, so the later one wins.
    explicit UnpackedFile(const Path& file)
        : name(file.filename()), handle(open(file.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666)) {
        if (handle < 0) Fail();
    }
    // The handle is still open here only when an exception has broken off the writing; the result
    // of closing no longer matters then.
    ~UnpackedFile() {
        if (handle >= 0) close(handle);
    }

    void Write(std::string_view bytes) {
        while (!bytes.empty()) {
            ssize_t written = write(handle, bytes.data(), bytes.size());
            // An interrupted call leaves `bytes` as it is and is repeated. After a partial write,
            // say 600 of 1000 bytes, the next round writes the other 400.
            if (written < 0 && errno != EINTR) Fail();
            bytes.remove_prefix(size_t(std::max<ssize_t>(written, 0)));
        }
    }
    void Close() {
        // The handle is given up before the result is known, so the destructor can't close the
        // same number again after a failure. Some write errors are reported only by close.
        if (close(std::exchange(handle, -1)) != 0) Fail();
    }

private:
    [[noreturn]] void Fail() const { throw ZipException(ZipErrorKind::Io, WhyNotWritten(errno, name)); }

    std::string name;
    int handle;
};

// Returns how many folders it had to create: 2 for "/t/a/b" when only "/t" exists. The recursion
// ends at the first folder that is there.
int MakeFolders(const Path& folder) {
    if (std::filesystem::is_directory(folder)) return 0;
    int above = MakeFolders(folder.parent_path());
    return above + std::filesystem::create_directory(folder);
}

ZipExtractSummary UnpackInto(const Path& folder, ZipArchive& archive, const ZipExtractOptions& options,
                             const ZipArchiveService::ByteProgress& byteProgress, const std::stop_token& stop) {
    ZipExtractSummary summary{.CrcVerified = options.VerifyCrc};
    std::vector<char> buffer(std::max<size_t>(options.BufferSize, 1));
    uint64_t total = archive.UnpackedSize();
    // With the slash, "data" picks "data/a.txt" but not "data2/a.txt". The same length is then cut
    // off, so the file lands as "a.txt". An empty beginning fits every entry.
    std::string beginning = options.OnlyFolder.empty() ? "" : options.OnlyFolder + "/";
    Path lastFolder;
    for (const ZipEntry& entry : archive.Entries()) {
        EndIfStopped(stop);
        if (!entry.name.starts_with(beginning)) continue;
        Path place = folder / entry.name.substr(beginning.size());
        Path itsFolder = entry.isFolder ? place : place.parent_path();
        // Files need no folder entry of their own in the archive. Remembering the last folder
        // spares the disk a question for each file in a row from the same one.
        if (itsFolder != lastFolder) summary.FoldersCreated += MakeFolders(lastFolder = itsFolder);
        if (entry.isFolder) continue;

        UnpackedFile file(place);
        archive.Read(entry, buffer, options.VerifyCrc, [&](std::string_view piece) {
            // Asked for each piece too, so that a stop needn't wait for the end of a large file.
            EndIfStopped(stop);
            file.Write(piece);
            summary.BytesWritten += piece.size();
            if (byteProgress) byteProgress(summary.BytesWritten, total);
        });
        file.Close();
        summary.FilesWritten++;
    }
    return summary;
}

void AddToArchive(zip_t* archive, const Path& file, const std::string& name, int level) {
    zip_source_t* source = zip_source_file(archive, file.c_str(), 0, -1);
    int64_t index = source ? zip_file_add(archive, name.c_str(), source, ZIP_FL_ENC_GUESS) : -1;
    if (index < 0) {
        // The archive owns the source only once it has been added; until then it must be freed
        // here.
        zip_source_free(source);
        throw ZipException(ZipErrorKind::Io, name + " can't be packed: " + zip_strerror(archive));
    }
    // Level 0 or less stores the file as it is, and 12 is taken as 9.
    zip_set_file_compression(archive, uint64_t(index), level > 0 ? ZIP_CM_DEFLATE : ZIP_CM_STORE,
                             uint32_t(std::clamp(level, 0, 9)));
}

} // namespace

ZipExtractSummary ZipArchiveService::ExtractAll(const Path& zipFile, const Path& targetFolder,
                                                const ZipExtractOptions& options, const ByteProgress& byteProgress,
                                                std::stop_token stopToken) {
    // Opened before anything is staged, so an unreadable archive fails without touching the
    // target's surroundings.
    ZipArchive archive(zipFile);
    return ExtractAll(archive, targetFolder, options, byteProgress, std::move(stopToken));
}

ZipExtractSummary ZipArchiveService::ExtractAll(ZipArchive& archive, const Path& targetFolder,
                                                const ZipExtractOptions& options, const ByteProgress& byteProgress,
                                                std::stop_token stopToken) {
    using enum StagedFolder::OldFiles;
    auto began = std::chrono::steady_clock::now();
    // Stands outside the try block so that the handler can ask it: while it is empty, the error
    // came from staging itself, and "busy" then means a folder that is locked. Later on, the same
    // code is an ordinary error.
    std::optional<StagedFolder> staged;
    try {
        staged.emplace(targetFolder);
        ZipExtractSummary summary = UnpackInto(staged->Folder(), archive, options, byteProgress, stopToken);
        if (options.BeforeMovingIn) options.BeforeMovingIn(staged->Folder());
        // The last chance to stop; once the move begins, it is carried through.
        EndIfStopped(stopToken);
        // `ReplaceTarget` goes first and drops the old files. Otherwise they are kept, and
        // `Overwrite` decides whether the new or the old file wins where both have one name.
        staged->MoveIn(options.ReplaceTarget ? Dropped : options.Overwrite ? KeptBeside : KeptInstead);
        summary.Elapsed = std::chrono::duration<double>(std::chrono::steady_clock::now() - began).count();
        return summary;
    } catch (const std::filesystem::filesystem_error& error) {
        if (!staged && error.code() == std::errc::device_or_resource_busy)
            throw ZipException(ZipErrorKind::InUse, "Another player is unpacking it");
        throw ZipException(ZipErrorKind::Io, WhyNotWritten(error.code().value(), error.path1().filename().string()));
    }
}

int ZipArchiveService::CreateFromFolder(const Path& sourceFolder, const Path& zipFile, int compressionLevel,
                                        std::stop_token stopToken) try {
    if (!std::filesystem::is_directory(sourceFolder))
        throw ZipException(ZipErrorKind::NotFound, "The folder can't be found");
    // Until the archive is closed, any exception discards it, and nothing is written to `zipFile`.
    std::unique_ptr<zip_t, decltype(&zip_discard)> archive(
        zip_open(zipFile.c_str(), ZIP_CREATE | ZIP_TRUNCATE, nullptr), zip_discard);
    if (!archive) throw ZipException(ZipErrorKind::Io, "The archive can't be written");

    int files = 0;
    for (auto& entry : std::filesystem::recursive_directory_iterator(sourceFolder)) {
        std::string name = entry.path().lexically_relative(sourceFolder).string();
        std::error_code problem;
        // The archive may lie in the folder that is packed, and must not swallow an earlier
        // version of itself. If it doesn't exist yet, the comparison only sets `problem` and
        // yields false.
        if (entry.is_symlink() || std::filesystem::equivalent(entry, zipFile, problem)) continue;
        // Folders get entries of their own, or empty ones would be lost.
        if (entry.is_directory()) zip_dir_add(archive.get(), name.c_str(), ZIP_FL_ENC_GUESS);
        if (!entry.is_regular_file()) continue;
        AddToArchive(archive.get(), entry, name, compressionLevel);
        files++;
    }
    // Entries are counted, not files: a folder that holds only empty folders is still packed, and
    // 0 is returned.
    if (zip_get_num_entries(archive.get(), 0) == 0) throw ZipException(ZipErrorKind::NotFound, "The folder is empty");

    // The files are read only now, into a temporary archive that takes its final name at the end.
    auto stopped = [](zip_t*, void* stop) { return int(static_cast<std::stop_token*>(stop)->stop_requested()); };
    // The library keeps a pointer to `stopToken`, which outlives the closing below.
    zip_register_cancel_callback_with_state(archive.get(), stopped, nullptr, &stopToken);
    // Closing frees the archive only when it succeeds, so the pointer is released after that and
    // otherwise left to its deleter.
    if (zip_close(archive.get()) != 0) {
        // A stop makes the closing fail as well, and must be told apart from a real error first.
        EndIfStopped(stopToken);
        throw ZipException(ZipErrorKind::Io, zip_strerror(archive.get()));
    }
    (void)archive.release();
    return files;
} catch (const std::filesystem::filesystem_error& error) {
    throw ZipException(ZipErrorKind::Io, error.path1().string() + " can't be read: " + error.code().message());
}

} // namespace lumora
