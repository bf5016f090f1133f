#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

/// Runs the call only in builds with LUMO_DIAG; in every other build it compiles to nothing: `DIAG(Start("skin"))`.
#ifdef LUMO_DIAG
#define DIAG(call) ::lumora::DiagTimer::call
#else
#define DIAG(call) static_cast<void>(0)
#endif

namespace lumora {

/// Named stopwatches, counters, and the frames of one load, to find out where the time goes. One thread.
class DiagTimer {
public:
    /// The times of all segments of a key add up; Restart begins again at nothing.
    static void Start(std::string_view key);
    static void Restart(std::string_view key);
    static void Stop(std::string_view key);
    /// Counts the key's last segment under `subKey` of a group.
    static void StopSample(std::string_view key, std::string_view group, std::string_view subKey);
    static void Count(std::string_view key, int64_t add = 1);
    /// Forgets all keys that begin with one of these prefixes.
    static void ResetGroups(const std::vector<std::string>& prefixes);

    /// Milliseconds, also of a segment that still runs; 0 for a key that was never started.
    static int64_t Ms(std::string_view key);
    static int64_t GetCount(std::string_view key);
    /// "text=15ms(2) picture=4ms(1)", the longest first.
    static std::string SampleReport(std::string_view group);
    static void LogReport(std::string_view group);

    // Records the frames of a load, from its beginning until a while after its end or until the next load, and then
    // writes them to the log.
    static void BeginLoadProfile();
    static void SampleLoadFrame(double milliseconds, int64_t decodeCount = 0, int decodesInFlight = 0);
    static void Mark(std::string name);
    static void EndLoadProfile();
    static void DumpLoadProfile();

private:
    struct Entry {
        double total = 0, lastSegment = 0, startedAt = 0;
        bool running = false;
    };
    struct Sample {
        double seconds = 0;
        int count = 0;
    };
    struct LoadFrame {
        double milliseconds = 0;
        int64_t decodes = 0;
        int inFlight = 0;
    };
    struct LoadMark {
        std::string name;
        size_t frame = 0;
        double seconds = 0;
    };
    template <class T> using Table = std::map<std::string, T, std::less<>>;
    static double Elapsed(const Entry& entry);

    static inline Table<Entry> timers;
    static inline Table<int64_t> counters;
    static inline Table<Table<Sample>> samples;
    static inline bool loadProfiling = false;
    static inline int loadEndPending = 0;
    static inline double loadStartTime = 0;
    static inline int64_t lastDecodeCount = 0;
    static inline std::vector<LoadFrame> loadFrames;
    static inline std::vector<LoadMark> loadMarks;
};

} // namespace lumora
