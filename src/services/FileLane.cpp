#include "services/FileLane.h"

#include "engine/base/Log.h"

#include <algorithm>
#include <future>

namespace lumora {

void FileLane::Do(std::function<void()> work, std::function<void(const Failure&)> then) {
    if (!lane) lane = Workers::NewLane();
    while (!jobs.empty() && jobs.front().Ready()) jobs.pop_front();
    auto job = [work = std::move(work)](std::stop_token) {
        try {
            work();
            return true;
        } catch (const std::exception& error) {
            Log::Error("[FileLane] {}", error.what());
            throw;
        }
    };
    jobs.push_back(Workers::Run(std::move(job), lane));
    if (then) jobs.back().Then([then = std::move(then)](auto& result) { then(result.error); });
}

void FileLane::Finish() {
    if (!Busy()) return;
    auto reached = std::make_shared<std::promise<void>>();
    std::future<void> end = reached->get_future();
    Do([reached] { reached->set_value(); });
    end.wait();
}

void WriteFileOrThrow(const Path& file, std::string_view content, FileAccess access) {
    if (Failure error; !WriteFile(file, content, &error, access)) throw Failed(error);
}

std::vector<Path> FilesIn(const Path& folder, std::string_view ending) {
    std::vector<Path> files;
    std::error_code missing;
    for (auto& entry : std::filesystem::directory_iterator(folder, missing))
        if (entry.path().extension() == ending) files.push_back(entry.path());
    std::ranges::sort(files);
    return files;
}

} // namespace lumora
