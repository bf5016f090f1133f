/*
 * Packs 100000 equal letters and unpacks them under a size limit, which is inclusive: 100000
 * passes and 99999 throws, as cut or foreign input does.
 */
#include "engine/base/Gzip.h"

#include <gtest/gtest.h>

using namespace lumora;

TEST(Gzip, PacksAndUnpacksButNotWithoutEnd) {
    std::string text(100'000, 'x'), packed = Gzip(text, 9);
    EXPECT_TRUE(packed.starts_with("\x1f\x8b\x08"));
    EXPECT_LT(packed.size(), 1000);
    EXPECT_EQ(Gunzip(packed), text);
    EXPECT_EQ(Gunzip(packed, text.size()), text);
    EXPECT_THROW(Gunzip(packed, text.size() - 1), std::runtime_error);
    EXPECT_THROW(Gunzip(packed.substr(0, packed.size() / 2)), std::runtime_error);
    EXPECT_THROW(Gunzip("abc"), std::runtime_error);
}
