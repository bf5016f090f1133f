#include <benchmark/benchmark.h>

#include <fmt/format.h>

/// Prints one line for each benchmark: its name, its time, and the limit that it sets with `state.counters["limit"]`,
/// in the same unit. If a benchmark sets `state.counters["ratio"]`, that is compared with the limit instead of the
/// time.
class Report : public benchmark::BenchmarkReporter {
public:
    bool ReportContext(const Context&) override { return true; }
    void ReportRuns(const std::vector<Run>& runs) override {
        for (const Run& run : runs) {
            if (run.error_occurred) {
                fmt::print("{:<32} {}\n", run.benchmark_name(), run.error_message);
                allWell = false;
                continue;
            }
            double value = run.GetAdjustedRealTime();
            const char* unit = benchmark::GetTimeUnitString(run.time_unit);
            if (auto ratio = run.counters.find("ratio"); ratio != run.counters.end()) {
                value = ratio->second.value;
                unit = "times";
            }
            fmt::print("{:<32} {:>9.3f} {}", run.benchmark_name(), value, unit);
            if (auto limit = run.counters.find("limit"); limit != run.counters.end()) {
                bool kept = value <= limit->second.value;
                fmt::print("   limit {:g} {}{}", limit->second.value, unit, kept ? "" : ": TOO SLOW");
                allWell = allWell && kept;
            }
            fmt::print("\n");
        }
    }
    bool allWell = true;
};

int main(int count, char** arguments) {
    benchmark::Initialize(&count, arguments);
    if (benchmark::ReportUnrecognizedArguments(count, arguments)) return 2;
    Report report;
    benchmark::RunSpecifiedBenchmarks(&report);
    return report.allWell ? 0 : 1;
}
