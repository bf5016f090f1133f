#pragma once

#include "LUMO-Zip/ZipArchiveService.h"
#include "engine/base/Workers.h"
#include "engine/scene/Component.h"

#include <deque>

namespace lumora {

enum class ZipState { None, Unzipping, Zipping, Finished, Error };

/// A job of the ZipManager. Main thread.
struct ZipInfo {
    ZipState State = ZipState::None;
    std::string ZipFilePath;
    int TotalFiles = 0;
    Failure ErrorMessage;
    ZipErrorKind ErrorKind = ZipErrorKind::None;

    /// Stops the job at the next block, with an error of the kind `Cancelled`, unless it is done by then.
    void Cancel() { stop.request_stop(); }
    std::stop_source stop;
};
using ZipJob = std::shared_ptr<ZipInfo>;

/// Packs and unpacks on a worker, one job after the other. Paths may have every form of a local address. Callbacks come
/// on the main thread, never inside the call, and not after the world's end, which stops all jobs.
class ZipManager : public Component, public Singleton<ZipManager> {
public:
    using Callback = std::function<void(const ZipInfo&)>;
    using Progress = std::function<void(float fraction)>;

    /// Archives with a password can't be opened. The functions in `options` are called on the worker.
    static ZipJob DecompressZipFile(std::string_view zipFile, std::string_view targetFolder,
                                    std::string_view password = {}, Callback onComplete = {}, Callback onError = {},
                                    Progress onProgress = {}, ZipExtractOptions options = {});
    /// Null when the folder for the archive can't be made.
    static ZipJob CompressFolder(std::string_view sourceFolder, std::string_view zipFile, int compressionLevel,
                                 std::string_view password = {});

    /// Removes half-done files that jobs of an earlier run have left in a folder and in its folders. Call it before any
    /// later job.
    static void RemoveLeftovers(std::string_view folder);

    void Awake() override { Claim(*this); }

private:
    /// Runs on the worker, returns the number of files, and reports its progress.
    using Work = std::function<int(std::stop_token, std::atomic<float>& fraction)>;
    struct Order {
        ZipJob job;
        ZipState doing;
        Work work;
        Callback onComplete, onError;
        Progress onProgress;
    };
    static void Queue(Order order);
    Routine WorkOff();
    Routine Carry(Order order);

    std::deque<Order> orders;
    RoutineHandle working;
};

} // namespace lumora
