#include "BenchWorld.h"
#include "engine/base/Files.h"
#include "engine/base/Workers.h"
#include "engine/sound/SoundClip.h"

#include <benchmark/benchmark.h>
#include <fmt/format.h>

#include <fstream>
#include <malloc.h>
#include <thread>
#include <unistd.h>

using namespace lumora;

namespace {

/// A WAV file of this length that takes no room on the disk.
Path WriteSilence(uint32_t seconds) {
    constexpr uint32_t rate = 44100;
    Path file = std::filesystem::temp_directory_path() / fmt::format("lumora-silence-{}.wav", getpid());
    const uint32_t size = 2 * rate * seconds;
    const uint32_t format[] = {16, 0x10001, rate, 2 * rate, 0x100002};
    std::ofstream out(file, std::ios::binary);
    auto write = [&](const auto& value) { out.write(reinterpret_cast<const char*>(&value), sizeof value); };
    out << "RIFF";
    write(size + 36);
    out << "WAVEfmt ";
    write(format);
    out << "data";
    write(size);
    out.close();
    std::filesystem::resize_file(file, 44 + size);
    return file;
}

double HeapBytes() {
    auto heap = mallinfo2();
    return double(heap.uordblks + heap.hblkhd);
}

/// The most memory that is used while a sound of this length is played to its end; 0 if it does not play.
double HeldBySound(uint32_t seconds) {
    Path file = WriteSilence(seconds);
    std::vector<float> block(SoundFeed::sampleRate / 4);
    double before = HeapBytes(), most = before;
    {
        auto [opened, giver] = Pending<Failure>::Create();
        SoundClip clip({Address::OfProgram(file.string())}, giver);
        while (!opened.Ready()) {
            WaitForPosted(1);
            RunPosted();
        }
        for (int second = -1; !opened.Value() && !clip.Finished();) {
            // Twice a minute, give the decoder time to read ahead as far as it may.
            if (int now = int(clip.Time()); std::exchange(second, now) != now && now % 30 == 5) {
                std::this_thread::sleep_for(std::chrono::milliseconds(50));
                most = std::max(most, HeapBytes());
            }
            if (clip.Read(block) == 0) std::this_thread::yield();
        }
    }
    MediaThread::WaitForAll(10);
    std::filesystem::remove(file);
    return most - before;
}

/// The memory that an hour of sound needs, compared with a minute.
void AnHourOfSound(benchmark::State& state) {
    BenchWorld world;
    for (auto _ : state) {
        double minute = HeldBySound(60), hour = HeldBySound(3600);
        if (minute == 0 || hour == 0) state.SkipWithError("the sound does not play");
        state.counters["hour MB"] = hour / 1e6;
        state.counters["ratio"] = hour / minute;
    }
    state.counters["limit"] = 1.1;
}
BENCHMARK(AnHourOfSound)->Iterations(1);

} // namespace
