#include "streaming/transport/LostChunks.h"
#include "engine/base/Clock.h"
#include "streaming/transport/ChunkWriter.h"

#include <gtest/gtest.h>

#include <numeric>
#include <random>

using namespace lumora;

namespace {

/// A headset and a station with a bad network between them. Every third frame is a large one.
struct LostChunksTest : testing::Test {
    LostChunksTest() { Time::SetSource(clock); }
    ~LostChunksTest() override { Time::SetSource(nullptr); }

    bool Loses() { return std::uniform_real_distribution<>()(random) < loss; }
    void Send(const std::string& chunk) {
        if (!Loses()) station.Take(chunk);
    }
    /// Streams 20 frames a second. The station takes a step 60 times a second, and hears of an answer in the next one.
    void Stream(int frames) {
        for (int step = 0; step < frames * 3; step++) {
            clock->Advance(1 / 60.0);
            for (const std::string& chunk : std::exchange(answers, {})) Send(chunk);
            if (step % 3 == 0) {
                std::string frame(size_t(step % 9 == 0 ? 60000 : 2000), char(sent++));
                for (const std::string& chunk : writer.Write(frame, std::string{0, 21, 0}, true)) {
                    headset.Keep(chunk);
                    Send(chunk);
                    chunks++;
                }
            }
            std::string request = station.Update();
            if (request.empty()) continue;
            requests++;
            if (!isOlder && !Loses()) answers = headset.Find(request);
            chunksAgain += int(answers.size());
        }
    }

    std::shared_ptr<ManualClock> clock = std::make_shared<ManualClock>();
    std::mt19937 random{7};
    double loss = 0;
    /// The headset knows no requests.
    bool isOlder = false;
    ChunkWriter writer{ChunkLayout::Video()};
    SentChunks headset;
    std::vector<std::string> answers;
    int sent = 0, requests = 0, chunks = 0, chunksAgain = 0;

    ChunkReader reader{ChunkLayout::Video()};
    /// The frames that the station has read, by the numbers that they are filled with.
    std::vector<int> read;
    LostChunks station{ChunkLayout::Video(), [this](auto& chunk) {
                           if (auto frame = reader.Read(chunk)) read.push_back(uint8_t(frame->data[0]));
                       }};
};

} // namespace

TEST_F(LostChunksTest, ComeAgainInTheirOrder) {
    writer.id = 1000; // the ids begin anew on the way
    Stream(100);
    EXPECT_EQ(read.size(), 100u);
    EXPECT_EQ(requests, 0) << "nothing was lost";
    for (double share : {0.02, 0.1}) {
        loss = share;
        Stream(50);
    }
    loss = 0;
    Stream(5);
    std::vector<int> all(205);
    std::iota(all.begin(), all.end(), 0);
    EXPECT_EQ(read, all);
    EXPECT_GT(requests, 0);
}

TEST_F(LostChunksTest, OfAnOlderHeadsetAreNotWaitedFor) {
    isOlder = true;
    loss = 0.1;
    Stream(100);
    loss = 0;
    size_t before = read.size();
    int asked = requests;
    Stream(20);
    EXPECT_EQ(read.size(), before + 20);
    EXPECT_EQ(requests, asked);
    EXPECT_TRUE(std::ranges::is_sorted(read));
}

TEST_F(LostChunksTest, LeaveTheNextOnesRoomOnANarrowLink) {
    loss = 0.6; // the picture is more than twice as wide
    Stream(200);
    EXPECT_LE(chunksAgain, 150 + chunks * 3 / 4);
    loss = 0;
    size_t before = read.size();
    Stream(20);
    EXPECT_GE(read.size(), before + 20);
}

TEST_F(LostChunksTest, AreNotAskedForByAnIdThatNoStreamHas) {
    std::string forged = ChunkWriter(ChunkLayout::Video()).Write("x", std::string{0, 21, 0}, true).at(0);
    forged[2] = forged[3] = char(0xff);
    station.Take(forged);
    Stream(10);
    EXPECT_EQ(read.size(), 10u);
}

TEST_F(LostChunksTest, HoldUpNothingAfterAnOutage) {
    Stream(10);
    loss = 1;
    Stream(30);
    loss = 0;
    Stream(10);
    EXPECT_EQ(read.size(), 20u);
    EXPECT_EQ(read.back(), sent - 1);
}
