#pragma once

#include "content/DownloadManager.h"

#include <map>
#include <string>

namespace lumora {

/// Downloads the edition's tours to this device, and deletes them. Both continue when the card that started them is
/// hidden or was made again; the card asks here for the progress.
class TourDownloads : public Component, public Singleton<TourDownloads> {
public:
    enum class Step { None, Preparing, Queued, Downloading, Unpacking, Failed, Deleting };
    struct Work {
        Step step = Step::None;
        /// Progress of the download or of the unpacking, from 0 to 1.
        float fraction = 0;
        std::string error;

        bool Running() const { return step != Step::None && step != Step::Failed; }
    };

    void Awake() override { Claim(*this); }

    static const Work& Of(const std::string& packageUrl);
    /// Does nothing if the package is already being downloaded. The tour is kept as long as its catalogue lists it.
    static void Download(const std::string& packageUrl, const std::string& catalogue);
    /// Cancels a running download and waits for its end, then deletes the installed tour. An open tour is closed first.
    static void Delete(const std::string& packageUrl);

    /// Whether DeleteAll would find anything.
    static bool AreAny();
    /// Cancels all downloads and deletes all tours of the edition.
    static void DeleteAll();

    /// Whether a server can be reached: one on this machine needs no internet.
    static bool CanReach(const std::string& address);
    /// The space that the package and its unpacked files need.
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
