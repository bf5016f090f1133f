/*
 * Runs one routine for each package that is being fetched or deleted, and writes its progress into
 * a job that cards read through Of. Download starts Fetch, which turns the error text of
 * FetchAndUnpack into the final step. Delete stops that routine and starts TakeAway in its place.
 * Jobs are reset but not erased, so the references that routines hold across waits stay valid.
 */
#include "editions/zor/TourDownloads.h"

#include "content/InternetManager.h"
#include "editions/zor/InstalledTours.h"
#include "engine/base/Log.h"
#include "engine/net/Http.h"
#include "engine/net/LocalAddress.h"
#include "engine/scene/Object.h"
#include "foundation/storage/StorageManager.h"
#include "panorama/LoadTourData.h"
#include "state/tour/NodeState.h"

#include <charconv>

namespace lumora {

namespace {

/// Asks the server for the size of a file; 0 if it is unknown.
Routine AskForSize(std::string address, int64_t& bytes) {
    HttpResponse answer = co_await Http::Send({.address = Address::OfProgram(address), .method = "HEAD"});
    // On failure the caller's 0 stays, which means that the size is unknown.
    if (!answer.Ok()) {
        Log::Info("[ZOR_DownloadTour GetFileSize] Error: {}", answer.error);
        co_return;
    }
    std::string_view length = answer.Header("Content-Length");
    // The whole header must be a number: "12 MB" puts 12 into bytes but stops at the space, so the
    // size is set back to 0.
    auto [end, problem] = std::from_chars(length.data(), length.data() + length.size(), bytes);
    if (problem != std::errc() || end != length.data() + length.size() || bytes < 0) {
        Log::Warning("[ZOR_DownloadTour GetFileSize] Failed to parse Content-Length header: {}", length);
        bytes = 0;
    }
}

TourDownloads::Step StepOf(DownloadState state) {
    if (state == DownloadState::Queued) return TourDownloads::Step::Queued;
    // This relies on the order of the states: those from Downloaded on count as unpacking.
    bool downloading = state < DownloadState::Downloaded;
    return downloading ? TourDownloads::Step::Downloading : TourDownloads::Step::Unpacking;
}

} // namespace

TourDownloads& TourDownloads::Get() {
    return Instance() ? *Instance() : Object::Create("TourDownloads").Add<TourDownloads>();
}

const TourDownloads::Work& TourDownloads::Of(const std::string& packageUrl) {
    // Packages without a job share this idle entry, so asking creates neither a job nor the
    // component.
    static const Work none;
    TourDownloads* self = Instance();
    auto found = self ? self->jobs.find(packageUrl) : std::map<std::string, Job>::iterator();
    return self && found != self->jobs.end() ? found->second : none;
}

bool TourDownloads::CanReach(const std::string& address) {
    return InternetManager::internetAccessible || IsLoopback(address);
}

// A package of 104857600 bytes is 100 megabytes and needs 250. Fractions are cut off.
int64_t TourDownloads::MegabytesFor(int64_t packageBytes) { return int64_t(double(packageBytes) / 1048576 * 2.5); }

// Fetching.

void TourDownloads::Download(const std::string& packageUrl, const std::string& catalogue) {
    TourDownloads& self = Get();
    Job& job = self.jobs[packageUrl];
    // A failed job isn't running, so it can be started again. One that is being deleted counts as
    // running and is left alone.
    if (job.Running()) return;
    job = {};
    job.step = Step::Preparing;
    job.catalogue = catalogue;
    job.routine = self.StartRoutine(self.Fetch(packageUrl));
}

Routine TourDownloads::Fetch(std::string packageUrl) {
    std::string error;
    co_await FetchAndUnpack(packageUrl, error);
    Job& job = jobs[packageUrl];
    // A finished task is released, so a later TakeAway has nothing to cancel or wait for.
    job.task = nullptr;
    job.step = error.empty() ? Step::None : Step::Failed;
    job.error = error;
    std::string address = WithoutSecrets(packageUrl);
    if (error.empty()) co_return Log::Info("[ZOR_DownloadTour UnpackComplete] Unpack complete: {}", address);
    Log::Info("[ZOR_DownloadTour DownloadFailed] Download of URL: {} failed: {}", address, error);
}

Routine TourDownloads::FetchAndUnpack(std::string packageUrl, std::string& error) {
    Job& job = jobs[packageUrl];
    std::string folder = InstalledTours::FolderFor(packageUrl);
    if (!CanReach(packageUrl)) error = "No internet connection";
    if (!error.empty()) co_return;

    int64_t bytes = 0;
    co_await AskForSize(packageUrl, bytes);
    // An unknown size asks for 0 megabytes. Claim comes after this check, so a package that
    // doesn't fit leaves no claim. It also refuses an address without a usable name, so the folder
    // is not empty below.
    if (!StorageManager::CheckSpace(MegabytesFor(bytes))) error = "Not enough storage space";
    // Don't overwrite a folder that somebody else has made.
    else if (!InstalledTours::Claim(packageUrl, job.catalogue))
        error = "Another folder has its name";
    if (!error.empty()) co_return;

    job.task = DownloadManager::DownloadAndUnpack(Address::OfProgram(packageUrl), folder, {}, folder);
    DownloadTask& task = *job.task;
    if (task.State == DownloadState::None) co_return void(error = "Unknown error");
    task.DeleteAfterUnpack = true;
    auto tell = [&job](auto&, float fraction) { job.fraction = fraction; };
    task.DownloadProgress.Add(*this, tell);
    task.UnpackProgress.Add(*this, tell);
    while (task.State < DownloadState::Complete) {
        // Downloading and unpacking share one fraction, so it starts again at 0 when the step
        // changes. std::exchange stores the new step and returns the old one for the comparison.
        if (Step step = StepOf(task.State); std::exchange(job.step, step) != step) job.fraction = 0;
        co_await NextFrame();
    }
    if (task.State != DownloadState::Complete) {
        // The step still has the value from the last pass of the loop, which tells the phase that
        // failed.
        error = job.step == Step::Unpacking ? "Unpacking failed" : "Downloading failed";
    } else if (!std::filesystem::exists(folder + "pano.xml")) {
        error = "Unpacking failed";
        // A package without pano.xml can't be opened as a tour, so its files are removed again.
        InstalledTours::Delete(packageUrl);
    }
}

// Deleting.

void TourDownloads::Delete(const std::string& packageUrl) {
    TourDownloads& self = Get();
    Job& job = self.jobs[packageUrl];
    // A second call would otherwise stop TakeAway halfway and start it anew.
    if (job.step == Step::Deleting) return;
    job.step = Step::Deleting;
    // Fetch must be stopped so that it can't overwrite the step during the deletion. Its task
    // stays in the job, where TakeAway can cancel it.
    job.routine.Stop();
    job.routine = self.StartRoutine(self.TakeAway(packageUrl));
}

bool TourDownloads::AreAny() {
    // Jobs are asked too, because a running download may have no installed folder yet.
    return InstalledTours::AreAny() || std::ranges::any_of(Get().jobs, [](auto& job) { return job.second.Running(); });
}

void TourDownloads::DeleteAll() {
    // Delete finds an existing entry for each of these addresses, so the map doesn't grow during
    // the loop.
    for (auto& [packageUrl, job] : Get().jobs)
        if (job.Running()) Delete(packageUrl);
    InstalledTours::DeleteAll();
}

Routine TourDownloads::TakeAway(std::string packageUrl) {
    Job& job = jobs[packageUrl];
    if (job.task) {
        job.task->CancelDownload();
        // The folder is only touched after the cancelled task has reached a final state.
        co_await Until([&job] { return job.task->State >= DownloadState::Complete; });
    }
    // The tour must be closed first, because InstalledTours::Delete refuses the folder of an open
    // tour.
    if (InstalledTours::IsOnShow(packageUrl)) {
        Log::Info("[ZOR_DownloadTour DeleteDownload] Tour currently active, resetting tour");
        LoadTourData::ResetTour();
    }
    // A cancelled download may have left nothing installed, which is no error.
    if (InstalledTours::IsInstalled(packageUrl) && !InstalledTours::Delete(packageUrl))
        Log::Error("[ZOR_DownloadTour DeleteDownload] Error deleting storage path: {}",
                   InstalledTours::FolderFor(packageUrl));
    job = {};
}

} // namespace lumora
