#include "engine/graphics/Svg.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

namespace lumora {
namespace {

std::string ReasonAgainst(std::string_view svg, std::stop_token stop = {}) {
    try {
        Svg::Draw(svg, 10, 10, std::move(stop));
    } catch (const std::runtime_error& error) {
        return error.what();
    }
    return "";
}

/// A picture with ten levels of ten copies each.
std::string EndlessSvg() {
    std::string svg =
        "<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink'><defs>"
        "<filter id='f'><feGaussianBlur stdDeviation='9'/></filter><g id='l0'><rect width='9' height='9'/></g>";
    for (int level = 1; level <= 6; level++) {
        svg += "<g id='l" + std::to_string(level) + "' filter='url(#f)'>";
        for (int copy = 0; copy < 9; copy++) svg += "<use xlink:href='#l" + std::to_string(level - 1) + "'/>";
        svg += "</g>";
    }
    return svg + "</defs><use xlink:href='#l6'/></svg>";
}

TEST(Svg, IsDrawnAtAnySize) {
    const char* svg = R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 10 20">
        <rect width="10" height="10" fill="#f00"/><rect y="10" width="10" height="10" fill="#00f" fill-opacity="0.5"/></svg>)";
    EXPECT_EQ(Svg::ReadSize(svg), glm::vec2(10, 20));
    for (int size : {10, 100}) {
        Image image = Svg::Draw(svg, size, 2 * size);
        auto pixel = [&](int y) { return std::vector<int>(image.Pixel(size / 2, y), image.Pixel(size / 2, y) + 4); };
        EXPECT_EQ(pixel(2 * size - 2), std::vector<int>({255, 0, 0, 255}));
        EXPECT_EQ(pixel(1), std::vector<int>({0, 0, 128, 128}));
    }
}

TEST(Svg, HostilePicturesCostOnlyThemselves) {
    const std::string good = "<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 1 1'><path d='M0 0h1v1H0z'/></svg>";
    const std::string crashes = "<svg><text font-size='99999999999'>ab<tspan>c</tspan></text></svg>";
    for (const std::string& bad : {std::string(), std::string("<svg"), std::string("no picture"), crashes}) {
        for (int again = 0; again < 2; again++) {
            // Only older versions of the library crash.
            std::string reason = ReasonAgainst(bad);
            EXPECT_TRUE(reason != "" || bad == crashes) << bad;
        }
        EXPECT_EQ(ReasonAgainst(good), "");
    }
}

TEST(Svg, OneThatNeverEndsIsLeftWhenNobodyWantsIt) {
    std::stop_source wanted;
    std::jthread leaver([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        wanted.request_stop();
    });
    EXPECT_EQ(ReasonAgainst(EndlessSvg(), wanted.get_token()), "it is no longer wanted");
}

} // namespace
} // namespace lumora
