/*
 * Keeps stopwatches, counters and grouped samples in static tables by name, and records the frames
 * of one load. A load goes from BeginLoadProfile through SampleLoadFrame once per frame to
 * EndLoadProfile, which only starts a countdown; the sample that ends the countdown writes the
 * log. Nothing here takes a lock.
 */
#include "engine/base/DiagTimer.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"

#include <algorithm>

namespace lumora {

double DiagTimer::Elapsed(const Entry& entry) {
    return entry.total + (entry.running ? Time::Real() - entry.startedAt : 0);
}

void DiagTimer::Start(std::string_view key) {
    Entry& entry = timers[std::string(key)];
    // Banks a segment that still runs, so a second Start loses no time: a total of 1 s and 0.5 s
    // running give 1.5 s, and the new segment begins at zero.
    entry.total = Elapsed(entry);
    entry.startedAt = Time::Real();
    entry.running = true;
}

void DiagTimer::Restart(std::string_view key) {
    timers[std::string(key)] = {};
    Start(key);
}

void DiagTimer::Stop(std::string_view key) {
    Entry& entry = timers[std::string(key)];
    // Stopping a watch that doesn't run leaves its total and last segment as they were.
    if (!std::exchange(entry.running, false)) return;
    entry.lastSegment = Time::Real() - entry.startedAt;
    entry.total += entry.lastSegment;
}

void DiagTimer::StopSample(std::string_view key, std::string_view group, std::string_view subKey) {
    Stop(key);
    Sample& sample = samples[std::string(group)][std::string(subKey)];
    sample.seconds += timers[std::string(key)].lastSegment;
    sample.count++;
}

void DiagTimer::Count(std::string_view key, int64_t add) { counters[std::string(key)] += add; }

void DiagTimer::ResetGroups(const std::vector<std::string>& prefixes) {
    for (const std::string& prefix : prefixes) {
        // Samples are matched by the name of their group, not by their sub-keys, so a group goes
        // as a whole.
        auto begins = [&](auto& entry) { return entry.first.starts_with(prefix); };
        std::erase_if(timers, begins);
        std::erase_if(counters, begins);
        std::erase_if(samples, begins);
    }
}

int64_t DiagTimer::Ms(std::string_view key) {
    auto found = timers.find(key);
    // Cuts off the fraction: 0.0159 s gives 15.
    return found == timers.end() ? 0 : int64_t(Elapsed(found->second) * 1000);
}

int64_t DiagTimer::GetCount(std::string_view key) {
    auto found = counters.find(key);
    return found == counters.end() ? 0 : found->second;
}

std::string DiagTimer::SampleReport(std::string_view group) {
    auto found = samples.find(group);
    if (found == samples.end()) return {};
    std::vector<std::pair<std::string, Sample>> sorted(found->second.begin(), found->second.end());
    // Equal times keep the order of the map, which is by name.
    std::ranges::stable_sort(sorted, std::greater(), [](auto& sample) { return sample.second.seconds; });
    std::vector<std::string> texts;
    for (auto& [name, sample] : sorted)
        texts.push_back(fmt::format("{}={}ms({})", name, int64_t(sample.seconds * 1000), sample.count));
    return Join(texts, " ");
}

void DiagTimer::LogReport(std::string_view group) { Log::Info("[SkinTiming] {}: {}", group, SampleReport(group)); }

// The frames of a load.

void DiagTimer::BeginLoadProfile() {
    constexpr size_t usualFrames = 256;
    // The last load is over, and only the frames after it were still being counted.
    if (loadEndPending > 0) DumpLoadProfile();
    loadFrames.clear();
    loadFrames.reserve(usualFrames);
    loadMarks.clear();
    // DumpLoadProfile doesn't clear the countdown, so without this the rest of the old one would
    // cut the new recording short.
    loadEndPending = 0;
    lastDecodeCount = -1;
    loadStartTime = Time::UnscaledNow();
    loadProfiling = true;
}

void DiagTimer::SampleLoadFrame(double milliseconds, int64_t decodeCount, int decodesInFlight) {
    constexpr size_t mostFrames = 4000;
    if (!loadProfiling) return;
    if (loadFrames.size() < mostFrames) {
        // The caller passes a running total, and the frame keeps the difference. The first frame
        // has nothing to compare with and gets 0: totals of 10, 13, 13 give 0, 3, 0.
        int64_t before = std::exchange(lastDecodeCount, decodeCount);
        loadFrames.push_back({milliseconds, before < 0 ? 0 : decodeCount - before, decodesInFlight});
    }
    // Stands outside the limit above, so a load with more than 4000 frames still reaches its end
    // and is written.
    if (loadEndPending > 0 && --loadEndPending == 0) DumpLoadProfile();
}

void DiagTimer::Mark(std::string name) {
    // The number of frames so far is the index of the next one to be sampled: a mark after five
    // frames carries 5.
    if (loadProfiling) loadMarks.push_back({std::move(name), loadFrames.size(), Time::UnscaledNow() - loadStartTime});
}

void DiagTimer::EndLoadProfile() {
    constexpr int extraFrames = 32;
    // A second call during the countdown doesn't start it anew.
    if (loadProfiling && loadEndPending == 0) loadEndPending = extraFrames;
}

void DiagTimer::DumpLoadProfile() {
    constexpr double budget = 13.9;
    loadProfiling = false;
    // The counts overlap: a frame of 30 ms is above both 13.9 and 27.8, so over1x includes it as
    // well as over2x.
    auto over = [](double limit) {
        return std::ranges::count_if(loadFrames, [=](auto& frame) { return frame.milliseconds > limit; });
    };
    auto list = [](auto text) {
        std::vector<std::string> texts;
        for (const LoadFrame& frame : loadFrames) texts.push_back(text(frame));
        return Join(texts, ",");
    };
    Log::Info("[SkinTiming] LoadFrameTimeline: count={} budgetMs={} over1x={} over2x={} frames=[{}]", loadFrames.size(),
              budget, over(budget), over(2 * budget),
              list([](auto& frame) { return WriteFixed(frame.milliseconds, 1); }));
    Log::Info("[SkinTiming] LoadFrameDecode: [{}]", list([](auto& frame) { return std::to_string(frame.decodes); }));
    Log::Info("[SkinTiming] LoadFrameInflight: [{}]", list([](auto& frame) { return std::to_string(frame.inFlight); }));
    for (const LoadMark& mark : loadMarks)
        Log::Info("[SkinTiming] LoadMark: {} frame={} t={:.0f}", mark.name, mark.frame, mark.seconds * 1000);
}

} // namespace lumora
