#pragma once

#include "content/DownloadManager.h"

#include <map>
#include <string>

namespace lumora {

/// Fetches the tours of the edition for this device, and takes them away again. Both go on while the card that began
/// them is out of sight or has been made anew: it asks here how far its package is.
class TourDownloads : public Component, public Singleton<TourDownloads> {
public:
    enum class Step { None, Preparing, Queued, Downloading, Unpacking, Failed, Deleting };
    struct Work {
        Step step = Step::None;
        /// Of the download or of the unpacking, from 0 to 1.
        float fraction = 0;
        std::string error;

        bool Running() const { return step != Step::None && step != Step::Failed; }
    };

    void Awake() override { Claim(*this); }

    static const Work& Of(const std::string& packageUrl);
    /// Nothing happens while it is on its way already. It stays as long as its catalogue has it.
    static void Download(const std::string& packageUrl, const std::string& catalogue);
    /// Calls a download off wherever it is, waits for its end, and deletes what the edition has installed. An open tour
    /// is left before it goes.
    static void Delete(const std::string& packageUrl);

    /// The same with everything.
    static void DeleteAll();

    /// Whether a server can be asked: one on this machine needs no internet.
    static bool CanReach(const std::string& address);
    /// Room for the package and for what comes out of it.
    static int64_t MegabytesFor(int64_t packageBytes);

private:
    struct Job : Work {
        std::string catalogue;
        RoutineHandle routine;
        DownloadTaskPtr task;
    };
    static TourDownloads& Get();
    Routine Fetch(std::string packageUrl);
    Routine FetchAndUnpack(std::string packageUrl, std::string& error);
    Routine TakeAway(std::string packageUrl);

    std::map<std::string, Job> jobs;
};

} // namespace lumora
