/*
 * Parses each sample tour and walks through nodes, faces, resolution levels and tiles to check
 * that what they name is there and has the right size. The test body runs once for each path in
 * the list at the end. Addresses found on the way pass through Local, which resolves them against
 * the folder of the tour's own file.
 */
#include "engine/base/Texts.h"
#include "engine/graphics/Image.h"
#include "foundation/storage/Addresses.h"
#include "foundation/values/RecordValues.h"
#include "support/FreshDevice.h"
#include "tour/readers/TourReader.h"

#include <gtest/gtest.h>

namespace lumora {

namespace {

/// Checks everything that the sample tours refer to. A walk sees only one resolution and clicks nothing.
class SampleToursTest : public testing::TestWithParam<const char*> {
protected:
    std::string Local(const std::string& address) const {
        return GetLocalUrl(FullUrl(address, "file://" + file.parent_path().string() + "/"));
    }
    // ASSERT_TRUE leaves only this helper, so a missing picture is reported without reading its
    // size, and the walk goes on with the next one.
    void ExpectPicture(const std::string& address, glm::ivec2 size) const {
        auto picture = ReadFile(Local(address));
        ASSERT_TRUE(picture) << address;
        EXPECT_EQ(ReadImageSize(*picture), size) << address;
    }
    void ExpectTiles(const Record& node, const TileLevels& levels, int level, TilePlace tile) const {
        int side = GetDictInt(node, "input_leveltilesize"), overlap = GetDictInt(node, "input_overlap");
        glm::ivec2 face(levels.widths[level], levels.heights[level]);
        // The last column and row hold what is left of the face. A face 1000 wide with tiles of
        // 512 and an overlap of 1 has columns 0 and 1, and pictures 514 and 490 wide.
        for (tile.column = 0; tile.column * side < face.x; tile.column++)
            for (tile.row = 0; tile.row * side < face.y; tile.row++)
                ExpectPicture(levels.Address(level, tile),
                              glm::min(face - side * glm::ivec2(tile.column, tile.row), side) + 2 * overlap);
    }
    void ExpectFace(const Record& node, const TileLevels& levels, int face) const {
        // Without levels the face is one picture, and the loop below has nothing to do.
        if (levels.widths.empty())
            ExpectPicture(node[fmt::format("input_tile{}url", face)],
                          glm::ivec2(GetDictInt(node, "input_tilesize") + 8));
        for (int level = 0; level < int(levels.widths.size()); level++) {
            ExpectTiles(node, levels, level, {.face = face});
            if (node["stereo"] == "1") ExpectTiles(node, levels, level, {.face = face, .leftEye = true});
        }
    }

    FreshDevice device;
    // The device is declared first, so it is set up before the assets folder is asked for.
    Path file = Folders::Assets() / "tours" / GetParam();
};

} // namespace

TEST_P(SampleToursTest, HasAllThatItNames) {
    TourReading reading = TourReader::Parse(ReadFile(file).value(), {"7.1"});
    TourData& tour = reading.tour;
    ASSERT_FALSE(reading.error);
    EXPECT_EQ(Join(reading.mistakes, "\n"), "");
    EXPECT_NE(tour.tourDict["tour_title"], "");
    EXPECT_FALSE(LocalFileMissing(Local("preview.jpg")));

    for (auto& [id, node] : tour.panoDict) {
        SCOPED_TRACE(id);
        for (int face = 0; face < (node["flat"] == "1" ? 1 : 6); face++) ExpectFace(node, tour.tileLevels[id], face);
        for (auto& sound : tour.audioDict[id]) EXPECT_TRUE(ReadFile(Local(sound["x_url"]))) << sound["x_url"];
        for (auto& mark : tour.hotspotsDict[id]) {
            if (mark["x_mode"] == "image") EXPECT_TRUE(ReadFile(Local(mark["x_url"]))) << mark["x_url"];
            // A hotspot may lead to a node that the walk hasn't reached yet, so only the key is
            // looked up.
            if (mark["x_mode"] == "node") EXPECT_TRUE(tour.panoDict.contains(mark["x_targetnode"])) << mark["id"];
        }
    }
}

INSTANTIATE_TEST_SUITE_P(, SampleToursTest,
                         testing::Values("lighthouse-point/pano.xml", "last-light/pano.xml", "with-both-eyes/pano.xml",
                                         "a-day-goes-by/pano.xml", "the-keepers-guide/pano.xml",
                                         "the-keepers-test/pano.xml", "down-to-the-cove/tour.xml"));

} // namespace lumora
