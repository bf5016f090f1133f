#pragma once

#include "content/ZipManager.h"
#include "engine/base/Event.h"
#include "engine/net/Address.h"

namespace lumora {

enum class DownloadState { None, Queued, Downloading, Downloaded, Unpacking, Unpacked, Complete, Failed, Canceled };

/// A package on its way. The task goes on when the object that began it is gone, and others can listen to it. Main
/// thread.
class DownloadTask {
public:
    Address Url;
    std::string DestinationFile;
    /// The folder to unpack into; empty: the package is not unpacked.
    std::string ZipDestination;
    DownloadState State = DownloadState::None;
    Failure ErrorMessage;
    bool DeleteAfterUnpack = false;

    Event<DownloadTask&> DownloadComplete, UnpackComplete;
    /// The fraction that is done, from 0 to 1.
    Event<DownloadTask&, float> DownloadProgress, UnpackProgress;
    /// A cancelled download does not raise this; a cancelled unpacking fails without a reason.
    Event<DownloadTask&, const Failure&> DownloadFailed, UnpackFailed;

    /// The state becomes `Canceled` only when the work has really ended.
    void CancelDownload();

private:
    friend class DownloadManager;
    /// The folder that the package replaces; empty when only the package's own file is replaced.
    std::string destinationFolder;
    bool cancelled = false;
    ZipJob unpacking;
};
using DownloadTaskPtr = std::shared_ptr<DownloadTask>;

/// Downloads packages and unpacks them, one after the other. The old files stay until the new ones are complete.
class DownloadManager : public Component, public Singleton<DownloadManager> {
public:
    /// This file lies in every folder that was unpacked from a package. Only such folders may be emptied without
    /// asking.
    static constexpr std::string_view packageMarker = "pano2vr-package.json";

    /// `destination` is the package's file, or a folder for it whose old contents go. Both it and `unpackFolder` lie
    /// within the program's own folders. Nothing happens before the next frame, so there is time to listen to the task.
    /// A task that is refused, because it has no address or waits already, keeps the state `None`.
    static DownloadTaskPtr DownloadAndUnpack(Address address, std::string_view destination,
                                             std::string_view fallbackFileName, std::string_view unpackFolder);
    /// The first task with exactly this address, among the running one, those that wait, or all of this run.
    static DownloadTaskPtr GetTaskForUrl(const Address& address, bool searchCurrent, bool searchQueue, bool searchAll);

    void Awake() override { Claim(*this); }

private:
    Routine WorkOff();
    Routine Carry(DownloadTask& task);
    Routine Download(DownloadTask& task, Path file);
    Routine Unpack(DownloadTask& task, Path file);
    static void Fail(DownloadTask& task, Failure reason);

    std::vector<DownloadTaskPtr> tasks;
    std::deque<DownloadTaskPtr> queue;
    DownloadTaskPtr current;
    RoutineHandle working;
};

} // namespace lumora
