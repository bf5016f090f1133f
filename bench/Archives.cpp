/*
 * Measures how fast ZipArchiveService unpacks a tour beside the `unzip` tool, and whether its heap
 * use grows with the size of the archive. One trial, made at the first call of Get, packs three
 * archives in turn, unpacks them and keeps the raw figures; the two benchmarks only turn these
 * into ratios. The steps share one archive path and one target folder, so each must leave the
 * target removed for the next.
 */
#include "BenchPlayer.h"
#include "LUMO-Zip/ZipArchiveService.h"
#include "engine/base/Digests.h"

#include <malloc.h>

using namespace lumora;

namespace {

/// Packs and unpacks tours whose tiles hardly compress.
class UnpackingTrial {
public:
    std::vector<double> own, unzip;
    double heapForSmall, heapForLarge;

    static const UnpackingTrial& Get() {
        static UnpackingTrial trial;
        return trial;
    }

private:
    UnpackingTrial() {
        Pack(10'000, 8'000);
        // The two ways take turns, so that a slow spell of the machine touches both medians.
        for (int round = 0; round < 5; round++) {
            own.push_back(SecondsOf([&] { ZipArchiveService::ExtractAll(archive, target); }));
            unzip.push_back(SecondsOf([&] {
                if (std::system(fmt::format("unzip -q '{}' -d '{}'", archive.string(), target.string()).c_str()) != 0)
                    throw std::runtime_error("unzip fails");
            }));
        }
        Pack(10, 100'000);
        heapForSmall = MostHeap();
        Pack(10, 10'000'000);
        heapForLarge = MostHeap();
        std::filesystem::remove_all(folder);
    }

    void Pack(int files, size_t bytes) {
        for (int file = 0; file < files; file++) {
            // A hundred files share a folder: file 250 becomes 2/250.jpg.
            Path tile = target / std::to_string(file / 100) / fmt::format("{}.jpg", file);
            std::filesystem::create_directories(tile.parent_path());
            // With 8,000 bytes, 7,200 are random and 800 are spaces. The temporary stream closes
            // at the end of the statement, so the tile is complete before it is packed.
            std::ofstream(tile) << RandomBytes(bytes * 9 / 10) << std::string(bytes / 10, ' ');
        }
        ZipArchiveService::CreateFromFolder(target, archive, 6);
        std::filesystem::remove_all(target);
    }

    double SecondsOf(const std::function<void()>& unpack) {
        double start = Time::Real();
        unpack();
        // Read before the clean-up, so that deleting the files does not count.
        double seconds = Time::Real() - start;
        std::filesystem::remove_all(target);
        return seconds;
    }

    double MostHeap() {
        auto used = [] { return double(mallinfo2().uordblks + mallinfo2().hblkhd); };
        // What was in use beforehand is subtracted. The peak is sampled only when ExtractAll calls
        // back.
        double before = used(), most = 0;
        ZipArchiveService::ExtractAll(archive, target, {}, [&](auto, auto) { most = std::max(most, used() - before); });
        std::filesystem::remove_all(target);
        return most;
    }

    Path folder = std::filesystem::temp_directory_path() / fmt::format("lumora-archives-{}", getpid());
    Path archive = folder / "tour.zip", target = folder / "tour";
};

/// A tour of 10,000 files, compared with `unzip`.
void Unpacking(benchmark::State& state) {
    Judge<UnpackingTrial>(state, 1.2, [](auto& trial) { return Median(trial.own) / Median(trial.unzip); });
}
BENCHMARK(Unpacking)->Iterations(1);

/// An archive of 100 MB compared with one of 1 MB. Both have the same number of files, because the list of names is
/// kept in memory.
void UnpackingMemory(benchmark::State& state) {
    Judge<UnpackingTrial>(state, 1.05, [](auto& trial) { return trial.heapForLarge / trial.heapForSmall; });
}
BENCHMARK(UnpackingMemory)->Iterations(1);

} // namespace
