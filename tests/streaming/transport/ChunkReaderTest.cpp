/*
 * Cuts frames into chunks and puts them together again, checking both directions. The chunks come
 * either from ChunkWriter or from a helper that writes the header by hand and can therefore state
 * false lengths and offsets. The fixture passes them one by one to a ChunkReader and keeps the
 * data and fields of the last completed frame, so a test can compare how many frames came out and
 * what they held. Time moves only when a test advances the manual clock, which is how a sender's
 * restart and an expired array are reached.
 */
#include "streaming/transport/ChunkReader.h"
#include "engine/base/ByteWriter.h"
#include "engine/base/Clock.h"
#include "streaming/transport/ChunkWriter.h"

#include <gtest/gtest.h>

#include <algorithm>

using namespace lumora;

namespace {

// The start state is fixed, so each run gets the same bytes. They vary, so a chunk put at a wrong
// offset shows in the comparison.
std::string Noise(size_t size) {
    std::string bytes(size, '\0');
    uint32_t state = 7;
    for (char& byte : bytes) byte = char((state = state * 1664525 + 1013904223) >> 24);
    return bytes;
}

// The header takes 2 + 2 + 4 + 4 = 12 bytes. `rest` holds the fields and then the data, with
// nothing to mark where one ends.
std::string Chunk(uint16_t label, uint16_t id, uint32_t length, uint32_t offset, std::string_view rest) {
    ByteWriter bytes;
    bytes.U16(label), bytes.U16(id), bytes.U32(length), bytes.U32(offset);
    bytes.Raw(rest);
    return bytes.Take();
}

struct ChunkReaderTest : testing::Test {
    // Members are initialised before this body runs, so the clock already exists. The destructor
    // withdraws it, or it would stay the time source for later tests.
    ChunkReaderTest() { Time::SetSource(clock); }
    ~ChunkReaderTest() override { Time::SetSource(nullptr); }

    /// Returns how many frames these chunks complete. `last` is the data of the last one.
    int Feed(ChunkReader& reader, const std::vector<std::string>& chunks) {
        int frames = 0;
        // A chunk that completes nothing leaves `last` and `fields` as they were, so they can
        // still hold an earlier frame.
        for (auto& chunk : chunks)
            if (auto frame = reader.Read(chunk)) frames++, last = frame->data, fields = frame->fields;
        return frames;
    }
    std::shared_ptr<ManualClock> clock = std::make_shared<ManualClock>();
    std::string last, fields;
};

} // namespace

TEST_F(ChunkReaderTest, FramesAreCutToFitADatagram) {
    struct Row {
        ChunkLayout layout;
        std::string fields;
        bool wholePayload;
        size_t frame;
        std::vector<size_t> chunks;
    };
    const std::string video{'\0', 21, '\0'}, sound{'\0', 21};
    // With `wholePayload`, 1436 bytes of data fit beside the header and fields: 12 + 3 + 1436 =
    // 1451. Without it, the whole chunk is held to 1436, which leaves 1421 for video, 1422 for
    // sound with its 2 bytes of fields, and 1424 for large data. One byte more starts another
    // chunk, as in 2849 = 2 * 1424 + 1, whose last chunk has 12 + 1 = 13 bytes.
    for (auto& row : std::vector<Row>{{ChunkLayout::Video(), video, true, 1436, {1451}},
                                      {ChunkLayout::Video(), video, true, 1437, {1451, 16}},
                                      {ChunkLayout::Video(), video, false, 1421, {1436}},
                                      {ChunkLayout::Video(), video, false, 1422, {1436, 16}},
                                      {ChunkLayout::Sound(), sound, false, 2844, {1436, 1436}},
                                      {ChunkLayout::Sound(), sound, false, 2845, {1436, 1436, 15}},
                                      {ChunkLayout::LargeData(), "", false, 2849, {1436, 1436, 13}},
                                      {ChunkLayout::LargeData(), "", false, 0, {}}}) {
        ChunkWriter writer(row.layout);
        std::string frame = Noise(row.frame);
        auto chunks = writer.Write(frame, row.fields, row.wholePayload);
        std::vector<size_t> sizes;
        for (auto& chunk : chunks) sizes.push_back(chunk.size());
        EXPECT_EQ(sizes, row.chunks) << row.frame;
        ChunkReader reader(row.layout);
        EXPECT_EQ(Feed(reader, chunks), chunks.empty() ? 0 : 1);
        // The empty frame has no chunks, so `last` still holds the row before it; cutting it to
        // the frame's size makes the comparison hold there too.
        EXPECT_EQ(last.substr(0, frame.size()), frame);
    }
    ChunkWriter writer(ChunkLayout::Sound());
    // 1024 is the highest id, and the next frame gets 0.
    writer.id = 1024;
    EXPECT_EQ(writer.Write("x", "ab")[0], Chunk(2001, 1024, 1, 0, "abx"));
    EXPECT_EQ(writer.Write("x", "ab")[0], Chunk(2001, 0, 1, 0, "abx"));
}

TEST_F(ChunkReaderTest, ChunksComeInAnyOrderTwiceOrLate) {
    ChunkWriter writer(ChunkLayout::Video());
    ChunkReader reader(ChunkLayout::Video());
    std::string fields{0, 21, 0}, frame = Noise(5000);
    auto first = writer.Write(frame, fields, true), second = writer.Write(frame, fields, true);
    auto chunks = first;
    std::ranges::reverse(chunks);
    // The order is now 3, 3, 2, 1, 0, and then 0 once more after the frame is complete.
    chunks.insert(chunks.begin() + 1, chunks[0]);
    chunks.push_back(first[0]);
    EXPECT_EQ(Feed(reader, chunks), 1);
    EXPECT_EQ(last, frame);

    // A duplicate must not replace a lost chunk of the same size, and a late chunk must not end the newer frame.
    EXPECT_EQ(Feed(reader, {second[0], second[1], second[1], second[3]}), 0);
    // The frame's chunks carry 1436 + 1436 + 1436 + 692 = 5000 bytes. With the second one counted
    // twice, the bytes above would already add up to 5000 although the third is absent.
    EXPECT_EQ(Feed(reader, {first[2], second[2]}), 1);
    EXPECT_EQ(last, frame);

    // The sender has restarted, with new ids.
    clock->Advance(1);
    EXPECT_EQ(Feed(reader, first), 1);
}

TEST_F(ChunkReaderTest, DropsWhatLies) {
    ChunkReader reader(ChunkLayout::Video());
    const std::string fields{0, 21, 0}, desktop{0, 21, 1};
    // Among these are a chunk one byte shorter than header and fields, the label of another
    // stream, lengths that are too large, and a part that ends at 1 + 4 = 5 in a frame of 4. The
    // offset 0xFFFFFFFF plus 4 would wrap round to 3 in 32 bits and seem to fit.
    for (auto& chunk : std::vector<std::string>{
             "", std::string(14, '\0'), Chunk(2001, 1, 4, 0, fields + "data"),
             Chunk(1001, 1, 0xFFFFFFFF, 0, fields + "data"), Chunk(1001, 1, 17 << 20, 0, fields + "data"),
             Chunk(1001, 1, 4, 1, fields + "data"), Chunk(1001, 1, 4, 0xFFFFFFFF, fields + "data"),
             Chunk(1001, 1, 4, 0, fields), Chunk(1001, 1, 4, 0, desktop + "data")})
        EXPECT_EQ(Feed(reader, {chunk}), 0);
    // Overlapping parts don't complete a frame.
    EXPECT_EQ(Feed(reader, {Chunk(1001, 2, 6, 0, fields + "data"), Chunk(1001, 2, 6, 2, fields + "ta")}), 0);
    // The two parts above have 4 + 2 = 6 bytes, as many as the frame, but cover only bytes 0 to 3.
    // This one fills 4 and 5.
    EXPECT_EQ(Feed(reader, {Chunk(1001, 2, 6, 4, fields + "42")}), 1);
    EXPECT_EQ(last, "data42");
    EXPECT_EQ(Feed(reader, {Chunk(1001, 3, 4, 0, desktop + "rectangle" + "data")}), 1);
    // With 1 as the third byte, 9 more bytes belong to the fields, so "data" alone was too short
    // for them above.
    EXPECT_EQ(fields.size() + 9, this->fields.size());
}

TEST_F(ChunkReaderTest, LargeDataArrivesSideBySide) {
    ChunkReader reader(ChunkLayout::LargeData());
    EXPECT_EQ(Feed(reader, {Chunk(8001, 1, 8, 0, "left"), Chunk(8001, 2, 8, 4, "hand")}), 0);
    EXPECT_EQ(Feed(reader, {Chunk(8001, 1, 8, 4, "over")}), 1);
    EXPECT_EQ(last, "leftover");
    // The second "left" comes after its array is complete, and must not complete it again.
    EXPECT_EQ(Feed(reader, {Chunk(8001, 2, 8, 0, "left"), Chunk(8001, 2, 8, 0, "left")}), 1);
    EXPECT_EQ(last, "lefthand");
    // If the length changes under the same id, it is a new array. An array that never ends is dropped.
    EXPECT_EQ(Feed(reader, {Chunk(8001, 3, 8, 0, "long"), Chunk(8001, 3, 5, 0, "short")}), 1);
    EXPECT_EQ(Feed(reader, {Chunk(8001, 4, 8, 0, "left")}), 0);
    // Six seconds are enough for the first half to expire, so the second half finds nothing to
    // join.
    clock->Advance(6);
    EXPECT_EQ(Feed(reader, {Chunk(8001, 4, 8, 4, "hand")}), 0);
}
