/*
 * Packs a folder, unpacks the archive, and checks that a damaged copy is refused; a benchmark
 * measures unpacking with and without checksums. The routines can be started singly by command,
 * while the test runs the first two in order. They share the paths that Awake completes and the
 * last unpacking job, from which the test reads its verdict.
 */
#include "editions/workshop/ZipTest.h"

#include "engine/base/Log.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/EnumNames.h"
#include "foundation/storage/Addresses.h"

namespace lumora {

// The job is captured by value, because the condition is still asked after this function has
// returned. An error also ends the wait, so callers must look at the state.
static Wait UntilOver(ZipJob job) {
    return Until([job] { return job->State == ZipState::Finished || job->State == ZipState::Error; });
}

void ZipTest::Awake() {
    auto orElse = [](std::string& path, const Path& usual) {
        if (path.empty()) path = usual.string();
    };
    orElse(folderToCompress, Customization::Get().File("web"));
    orElse(targetZipFile, Folder() / "packed.zip");
    // Must follow the line above, whose result it takes over: by default, what gets unpacked is
    // the archive just packed.
    orElse(fileToDecompress, targetZipFile);
    orElse(targetFolder, Folder() / "unpacked");
}

std::vector<DeveloperCommand> ZipTest::Commands() {
    return {{"Round trip (compress folderToCompress, then decompress fileToDecompress)",
             [this] { StartRoutine(RoundTrip()); }},
            {"Extract corrupt copy (expect OnError)", [this] { StartRoutine(ExtractCorrupt()); }},
            {"Benchmark unpack (CRC on/off, blocking)", [this] { StartRoutine(Benchmark()); }}};
}

Routine ZipTest::RunTest() {
    // Cleared before each part, so that a job left from earlier cannot satisfy the assertion when
    // a routine returns early.
    unzipTest = nullptr;
    co_await RoundTrip();
    Assert("what was packed is unpacked", unzipTest && unzipTest->State == ZipState::Finished);
    unzipTest = nullptr;
    co_await ExtractCorrupt();
    Assert("a damaged archive is refused", unzipTest && unzipTest->ErrorKind == ZipErrorKind::Corrupt);
}

Routine ZipTest::RoundTrip() {
    zipTest = ZipManager::CompressFolder(folderToCompress, targetZipFile, 0);
    if (!zipTest) co_return;
    co_await UntilOver(zipTest);
    if (zipTest->State == ZipState::Error)
        co_return Log::Error("[ZipTest RoundTrip] Compression failed: {}", zipTest->ErrorMessage);
    unzipTest = ZipManager::DecompressZipFile(
        fileToDecompress, targetFolder, {},
        [](const ZipInfo& job) {
            Log::Info("[ZipTest RoundTrip] OnComplete: {} files={}", job.ZipFilePath, job.TotalFiles);
        },
        [](const ZipInfo& job) {
            Log::Error("[ZipTest RoundTrip] OnError: {} ({})", job.ErrorMessage, NameOf(job.ErrorKind));
        },
        [](float fraction) { Log::Info("[ZipTest RoundTrip] progress {}%", int(fraction * 100)); });
    co_await UntilOver(unzipTest);
}

Routine ZipTest::ExtractCorrupt() {
    constexpr size_t smallest = 100;
    std::string path = GetLocalUrl(fileToDecompress), copy = path + ".corrupt.zip";
    Failure error;
    auto file = ReadFile(path, &error);
    if (file && file->size() < smallest) error = {Failure::Kind::Damaged, "File too small: " + path};
    // Runs if the file was read and has at least 100 bytes. Inverting all bits is certain to
    // change the byte: 0x0F becomes 0xF0. In a file of 1000 bytes it is the one at index 500.
    if (!error) {
        char& middle = (*file)[file->size() / 2];
        middle = char(~middle);
        WriteFile(copy, *file, &error);
    }
    if (error) co_return Log::Error("[ZipTest ExtractCorrupt] {}", error);
    // Completion is logged as an error here and failure as the expected end. The folder has its
    // own suffix, so the round trip's files stay untouched.
    unzipTest = ZipManager::DecompressZipFile(
        copy, GetLocalUrl(targetFolder) + "_corrupt", {},
        [](const ZipInfo& job) {
            Log::Error("[ZipTest ExtractCorrupt] Unexpected OnComplete for corrupt archive: {}", job.ZipFilePath);
        },
        [](const ZipInfo& job) {
            Log::Info("[ZipTest ExtractCorrupt] OnError as expected: {} ({})", job.ErrorMessage, NameOf(job.ErrorKind));
        });
    // The copy may be removed only after the job has ended, since the job reads from it.
    co_await UntilOver(unzipTest);
    std::error_code ignored;
    std::filesystem::remove(copy, ignored);
}

Routine ZipTest::Benchmark() {
    // The second run starts when the first is over, so they do not compete. Both unpack into the
    // same folder, hence ReplaceTarget.
    for (bool verifyCrc : {true, false}) {
        ZipExtractOptions options{.VerifyCrc = verifyCrc, .ReplaceTarget = true};
        auto result = co_await Workers::Run(
            [file = GetLocalUrl(fileToDecompress), target = GetLocalUrl(targetFolder) + "_bench",
             options](std::stop_token stop) { return ZipArchiveService::ExtractAll(file, target, options, {}, stop); });
        // A megabyte is 1048576 bytes here: 3145728 bytes are logged as 3.0 MB.
        if (result)
            Log::Info("[ZipTest Benchmark] VerifyCrc={}: {} files, {:.1f} MB in {:.2f} s = {:.1f} MB/s",
                      verifyCrc ? "True" : "False", result->FilesWritten, double(result->BytesWritten) / 1048576,
                      result->Elapsed, result->MegabytesPerSecond());
        else
            Log::Error("[ZipTest Benchmark] {}", result.error);
    }
}

} // namespace lumora
