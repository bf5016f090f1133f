#include "content/ZipManager.h"

#include "LUMO-Zip/StagedFolder.h"
#include "engine/base/Log.h"
#include "engine/scene/Object.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/StorageManager.h"

namespace lumora {

namespace {

ZipJob JobFor(std::string_view zipFile) {
    auto job = std::make_shared<ZipInfo>();
    job->ZipFilePath = GetLocalUrl(zipFile);
    return job;
}

void FailJob(ZipInfo& job, ZipErrorKind kind, Failure reason) {
    job.State = ZipState::Error;
    job.ErrorKind = kind;
    job.ErrorMessage = std::move(reason);
}

void RemoveStagedFolders(const Path& folder, int depth) {
    std::error_code problem, ignored;
    for (std::filesystem::directory_iterator entry(folder, problem), end; entry != end; entry.increment(problem)) {
        if (!is_directory(entry->symlink_status(ignored))) continue;
        if (entry->path().string().ends_with(StagedFolder::ending)) {
            if (!StagedFolder::IsBeingFilled(entry->path())) std::filesystem::remove_all(entry->path(), ignored);
        } else if (depth > 1)
            RemoveStagedFolders(entry->path(), depth - 1);
    }
}

} // namespace

ZipJob ZipManager::DecompressZipFile(std::string_view zipFile, std::string_view targetFolder, std::string_view,
                                     Callback onComplete, Callback onError, Progress onProgress,
                                     ZipExtractOptions options) {
    ZipJob job = JobFor(zipFile);
    auto work = [file = job->ZipFilePath, target = GetLocalUrl(targetFolder), options = std::move(options),
                 hasSpace = StorageManager::SpaceCheck()](std::stop_token stop, std::atomic<float>& fraction) {
        ZipArchive archive(file);
        if (target.empty()) throw ZipException(ZipErrorKind::Io, "Error creating destination folder");
        double megabytes = std::ceil(double(archive.UnpackedSize()) / 1048576);
        if (!hasSpace(int64_t(std::min(megabytes, double(INT32_MAX)))))
            throw ZipException(ZipErrorKind::NoRoom, "Not enough storage space");
        auto tell = [&](uint64_t done, uint64_t all) { fraction = float(double(done) / double(all)); };
        return ZipArchiveService::ExtractAll(archive, target, options, tell, stop).FilesWritten;
    };
    Queue(
        {job, ZipState::Unzipping, std::move(work), std::move(onComplete), std::move(onError), std::move(onProgress)});
    return job;
}

ZipJob ZipManager::CompressFolder(std::string_view sourceFolder, std::string_view zipFile, int compressionLevel,
                                  std::string_view password) {
    ZipJob job = JobFor(zipFile);
    std::error_code problem;
    std::filesystem::create_directories(Path(job->ZipFilePath).parent_path(), problem);
    if (problem) {
        Log::Error("[ZipManager CompressFolder] Error accessing/creating folder for zip file: {}. Exception: {}",
                   job->ZipFilePath, problem.message());
        return nullptr;
    }
    if (!password.empty()) {
        FailJob(*job, ZipErrorKind::EncryptedNotSupported,
                {Failure::Kind::Password, "Password protection is not supported"});
        return job;
    }
    Queue(
        {job, ZipState::Zipping,
         [source = GetLocalUrl(sourceFolder), file = job->ZipFilePath, compressionLevel](std::stop_token stop, auto&) {
             return ZipArchiveService::CreateFromFolder(source, file, compressionLevel, stop);
         }});
    return job;
}

void ZipManager::RemoveLeftovers(std::string_view folder) {
    Queue({JobFor({}), ZipState::None, [folder = GetLocalUrl(folder)](auto, auto&) {
               RemoveStagedFolders(folder, 2);
               return 0;
           }});
}

void ZipManager::Queue(Order order) {
    ZipManager& self = Instance() ? *Instance() : Object::Create("ZipManager").Add<ZipManager>();
    self.orders.push_back(std::move(order));
    if (!self.working.Running()) self.working = self.StartRoutine(self.WorkOff());
}

Routine ZipManager::WorkOff() {
    while (!orders.empty()) {
        Order next = std::move(orders.front());
        orders.pop_front();
        co_await Carry(std::move(next));
    }
}

Routine ZipManager::Carry(Order order) {
    ZipInfo& job = *order.job;
    job.State = order.doing;
    auto fraction = std::make_shared<std::atomic<float>>(0.f);
    auto kind = std::make_shared<ZipErrorKind>(ZipErrorKind::Unexpected);
    auto result = Workers::Run([work = order.work, stop = job.stop, fraction, kind](std::stop_token end) mutable {
        std::stop_callback atTheEnd(end, [&stop] { stop.request_stop(); });
        try {
            return work(stop.get_token(), *fraction);
        } catch (const ZipException& error) {
            *kind = error.Kind;
            throw;
        }
    });
    for (float told = 0; !result.Ready();) {
        co_await NextFrame();
        if (order.onProgress && *fraction != told) order.onProgress(told = *fraction);
    }

    if (result.Value()) {
        job.TotalFiles = *result.Value();
        job.State = ZipState::Finished;
        if (order.onComplete) order.onComplete(job);
        co_return;
    }
    FailJob(job, *kind, result.Value().error);
    if (order.onError) order.onError(job);
}

} // namespace lumora
