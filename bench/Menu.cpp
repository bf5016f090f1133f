/*
 * Measures how opening a folder of stored tours in the menu depends on the number of tours. The
 * constructor fills two folders and opens them in turns; Open leaves its frame times in a member,
 * from which the constructor takes the longest frame. Both benchmarks read the same trial, which
 * runs once.
 */
#include "BenchPlayer.h"
#include "foundation/storage/StorageManager.h"
#include "library/MainMenu.h"
#include "state/tour/Navigator.h"
#include "state/tour/TourLists.h"

namespace lumora {
namespace {

/// Opens "On this device" alternately with folders of 20 and of 2,000 tours, each time as if for the first time.
struct StoredTours {
    static const StoredTours& Get() {
        static const StoredTours trial;
        return trial;
    }

    StoredTours() {
        BenchPlayer player;
        Navigator::Get().ShowMenu(false);
        WaitForPage();
        Path home = StorageManager::internalStoragePath;
        Fill(home / "few", 20);
        Fill(home / "many", 2000);
        // The longest frame is read right after the folder of 2,000, because each call of Open
        // replaces the frames of the one before.
        for (int round = 0; round < 7; round++) {
            few.push_back(Open(home / "few", 20));
            many.push_back(Open(home / "many", 2000));
            longestFrame.push_back(std::ranges::max(frames) / Median(frames));
        }
    }

    /// Seconds until the first page shows names and pictures.
    std::vector<double> few, many;
    /// With 2,000 tours: the longest frame from the click until a while after the list is complete, compared with the
    /// median frame.
    std::vector<double> longestFrame;

private:
    // Links to one sample tour make thousands of entries without copying its files.
    static void Fill(const Path& folder, int count) {
        Path sample = Folders::Assets() / "tours" / "lighthouse-point";
        create_directories(folder);
        for (int i = 0; i < count; i++) create_directory_symlink(sample, folder / fmt::format("tour {}", i));
    }

    static std::vector<PreviewCard*> Cards() { return MainMenu::The().GetObject().GetAllBelow<PreviewCard>(); }
    static std::vector<double> WaitForPage() {
        auto whole = [](PreviewCard* card) { return card->GetObject().GetBelow<Picture>()->GetTexture() != nullptr; };
        // The test for cards is needed because all_of is true for an empty list, so a page without
        // cards would count as complete.
        return FramesUntil([&] { return !Cards().empty() && std::ranges::all_of(Cards(), whole); });
    }

    double Open(const Path& folder, size_t count) {
        // The page still shows the folder opened before this one. Its cards are forgotten now, so
        // nothing read for them helps when that folder's turn comes again.
        for (PreviewCard* card : Cards()) TourCardReader::Forget(card->Tour().xmlFile);
        // Leaves the stored tours for another page and waits for it before the clock starts.
        MainMenu::The().GetFeatured();
        StorageManager::SetFolder(folder.string());
        WaitForPage();
        double began = Time::Real();
        MainMenu::The().GetStorage();
        double click = Time::Real() - began;
        frames = WaitForPage();
        // The click runs outside the measured frames, so its time is added to the first: 5 ms of
        // click and a frame of 11 ms count as 16 ms.
        frames.front() += click;
        double seconds = Time::Real() - began;
        int after = 0;
        // The list may still grow after the first page is complete. These frames, with some 20
        // more after the last tour, count for the longest frame but not for the returned seconds.
        std::ranges::copy(FramesUntil([&] { return TourLists::xmlFiles.Size() == count && ++after > 20; }),
                          std::back_inserter(frames));
        return seconds;
    }

    std::vector<double> frames;
};

void MenuFirstPage(benchmark::State& state) {
    Judge<StoredTours>(state, 3, [](auto& trial) { return Median(trial.many) / Median(trial.few); });
}
BENCHMARK(MenuFirstPage)->Iterations(1);

void MenuLongestFrame(benchmark::State& state) {
    Judge<StoredTours>(state, 3, [](auto& trial) { return Median(trial.longestFrame); });
}
BENCHMARK(MenuLongestFrame)->Iterations(1);

} // namespace
} // namespace lumora
