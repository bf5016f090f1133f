#pragma once

#include "content/ZipManager.h"
#include "engine/base/Event.h"

namespace lumora {

enum class DownloadState { None, Queued, Downloading, Downloaded, Unpacking, Unpacked, Complete, Failed, Canceled };

/// One package on its way. It outlives whoever began it: the next one listens to it anew. Main thread.
class DownloadTask {
public:
    std::string Url, DestinationFile;
    /// Empty: it is not unpacked.
    std::string ZipDestination;
    DownloadState State = DownloadState::None;
    std::string ErrorMessage;
    bool DeleteAfterUnpack = false;

    Event<DownloadTask&> DownloadComplete, UnpackComplete;
    /// From 0 to 1.
    Event<DownloadTask&, float> DownloadProgress, UnpackProgress;
    /// A cancelled download tells nobody; a cancelled unpacking fails with an empty text.
    Event<DownloadTask&, const std::string&> DownloadFailed, UnpackFailed;

    /// The state is `Canceled` when the work has really ended.
    void CancelDownload();

private:
    friend class DownloadManager;
    /// The folder that the package replaces; empty where only its own file is replaced.
    std::string destinationFolder;
    bool cancelled = false;
    ZipJob unpacking;
};
using DownloadTaskPtr = std::shared_ptr<DownloadTask>;

/// Downloads packages and unpacks them, one after the other. What they replace stays until they are whole.
class DownloadManager : public Component, public Singleton<DownloadManager> {
public:
    /// Lies in each folder that was unpacked from a package, and only those may be cleared away unasked.
    static constexpr std::string_view packageMarker = "pano2vr-package.json";

    /// `destination` is the package's file, or a folder for it whose old contents go. Both it and `unpackFolder` lie
    /// within the program's own folders. Nothing happens before the next frame: there is time to listen to the task.
    /// One that is refused, because it has no address or waits already, keeps the state `None`.
    static DownloadTaskPtr DownloadAndUnpack(std::string address, std::string_view destination,
                                             std::string_view fallbackFileName, std::string_view unpackFolder);
    /// The first with just that address: the one under way, those that wait, all of this run.
    static DownloadTaskPtr GetTaskForUrl(std::string_view address, bool searchCurrent, bool searchQueue,
                                         bool searchAll);

    void Awake() override { Claim(*this); }

private:
    Routine WorkOff();
    Routine Carry(DownloadTask& task);
    Routine Download(DownloadTask& task, Path file);
    Routine Unpack(DownloadTask& task, Path file);
    static void Fail(DownloadTask& task, std::string reason);

    std::vector<DownloadTaskPtr> tasks;
    std::deque<DownloadTaskPtr> queue;
    DownloadTaskPtr current;
    RoutineHandle working;
};

} // namespace lumora
