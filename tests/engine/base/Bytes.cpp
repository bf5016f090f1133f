/*
 * Writes values to bytes and reads them back, and feeds the reader with data that is cut or wrong.
 * A type takes part by a Fields() that ties its members, and the same list serves for writing and
 * reading. A reader does not throw: it remembers a failure, and from then on gives zeros and empty
 * results.
 */
#include "engine/base/ByteReader.h"

#include <gtest/gtest.h>

#include <limits>

namespace lumora {
namespace {

struct Inner {
    std::optional<std::string> text;
    static constexpr bool mayBeMissing = true;
    // Takes its argument as auto&, so that it ties constant members for the writer and changeable
    // ones for the reader.
    static auto Fields(auto& of) { return std::tie(of.text); }
    bool operator==(const Inner&) const = default;
};

struct Everything {
    enum class Way { Left = -3, Right = 9 };
    bool flag = false;
    uint8_t small = 0;
    uint16_t port = 0;
    int number = 0;
    uint64_t large = 0;
    int64_t negative = 0;
    float ratio = 0;
    double time = 0;
    Way way = Way::Left;
    std::string name;
    // Starts with a value although the sample below has none, so a reader that leaves the member
    // alone is noticed. The second one tells an empty text from a missing one.
    std::optional<std::string> none = "x", empty;
    glm::vec3 place{0};
    Inner inner;
    static auto Fields(auto& of) {
        return std::tie(of.flag, of.small, of.port, of.number, of.large, of.negative, of.ratio, of.time, of.way,
                        of.name, of.none, of.empty, of.place, of.inner);
    }
    bool operator==(const Everything&) const = default;
};

const Everything full{true,
                      200,
                      0xABCD,
                      std::numeric_limits<int>::min(),
                      ~0ull,
                      std::numeric_limits<int64_t>::min(),
                      0.25f,
                      -1e300,
                      Everything::Way::Right,
                      "Käte",
                      std::nullopt,
                      "",
                      {1, -2, 3.5f},
                      {"in"}};

TEST(Bytes, ComeBackAsTheyWere) {
    ByteWriter writer;
    writer.Write(full);
    ByteReader reader(writer.Bytes());
    EXPECT_EQ(reader.Read<Everything>(), full);
    EXPECT_TRUE(reader.AtEnd());
}

TEST(Bytes, LieAsOtherDevicesReadThem) {
    ByteWriter writer;
    writer.U16(0x1234);
    writer.Signed(-1), writer.Signed(1), writer.Unsigned(300);
    writer.Text({}), writer.Text(""), writer.Text("a");
    writer.F32(1);
    // The number 0x1234 lies low byte first. Signed numbers alternate, so -1 is 1 and 1 is 2. 300
    // takes two bytes of seven bits each, AC 02. A text begins with its length plus one, as 0
    // means none: 0, then 1, then 2 and "a". The size is given because the data contains zeros.
    EXPECT_EQ(writer.Bytes(), std::string_view("\x34\x12\x01\x02\xAC\x02\0\x01\x02"
                                               "a\0\0\x80\x3F",
                                               14));
}

TEST(Bytes, CutOnesFailAndGiveNothing) {
    ByteWriter writer;
    writer.Write(full);
    // Tries every length short of the whole, so a cut falls inside each member once.
    for (size_t size = 0; size < writer.Bytes().size(); size++) {
        std::string cut = writer.Bytes().substr(0, size);
        ByteReader reader(cut);
        reader.Read<Everything>();
        EXPECT_TRUE(reader.Failed()) << size;
        EXPECT_EQ(reader.U32(), 0u);
        EXPECT_FALSE(reader.Text());
    }
}

TEST(Bytes, OnesThatNobodyWritesFail) {
    auto fails = [](auto value, std::string_view data) {
        ByteReader reader(data);
        reader.Read(value);
        return reader.Failed();
    };
    EXPECT_TRUE(fails(false, "\x02"));
    EXPECT_TRUE(fails(0, "\xFF\xFF\xFF\xFF\x7F")) << "a number that is too large for its type";
    // Nine bytes carry 63 bits, so the tenth may only add one more; 2 is too much.
    EXPECT_TRUE(fails(uint64_t(0), "\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\x02"));
    // The 3 announces two bytes, but C3 needs a following byte of the form 10xxxxxx and 28 is
    // none.
    EXPECT_TRUE(fails(std::string(), "\x03\xC3\x28")) << "no UTF-8";
    // The number is the largest of 64 bits, so the length is one less, with a single byte behind
    // it.
    EXPECT_TRUE(fails(std::string(), "\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\x01"
                                     "a"))
        << "a length beyond all memory";
}

} // namespace
} // namespace lumora
