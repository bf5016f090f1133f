#pragma once

#include "engine/base/Files.h"
#include "engine/graphics/Display.h"
#include "support/TestPaths.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <string>

namespace lumora {

/// An off-screen display for tests that look at pictures. It stays open for the next test, because opening takes long.
/// Objects on the graphics card end with the last test.
class TestDisplay {
public:
    explicit TestDisplay(int width = 320, int height = 180) {
        Folders::SetAssets(TestPaths::assets);
        if (Display::IsOpen())
            Display::Resize(width, height);
        else
            Display::Open({.offscreen = true, .width = width, .height = height});
    }

private:
    struct CloseAtEnd : testing::Environment {
        void TearDown() override { Display::Close(); }
    };
    static inline testing::Environment* const closing = testing::AddGlobalTestEnvironment(new CloseAtEnd);
};

namespace detail {
/// Saves the picture of a failed test in the folder `pictures` beside the test program, and returns a message with its
/// path.
inline std::string KeepPicture(const Image& seen, std::string name) {
    Path folder = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "pictures";
    std::filesystem::create_directories(folder);
    std::replace(name.begin(), name.end(), '/', '-');
    WriteFile(folder / (name + ".png"), EncodePng(seen));
    return (folder / (name + ".png")).string();
}
inline std::string CurrentTest() {
    auto* test = testing::UnitTest::GetInstance()->current_test_info();
    return std::string(test->test_suite_name()) + "." + test->name();
}
} // namespace detail

/// Whether a pixel has about this colour. Pixels are counted from the lower left; colours go from 0 to 255.
inline testing::AssertionResult Shows(const Image& seen, glm::ivec2 pixel, glm::ivec3 colour, int tolerance = 5) {
    const uint8_t* there = seen.Pixel(pixel.x, pixel.y);
    glm::ivec3 found(there[0], there[1], there[2]);
    if (glm::all(glm::lessThanEqual(glm::abs(found - colour), glm::ivec3(tolerance))))
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << fmt::format("{},{} is {} {} {}, not {} {} {}; see {}", pixel.x, pixel.y,
                                                      found.r, found.g, found.b, colour.r, colour.g, colour.b,
                                                      detail::KeepPicture(seen, detail::CurrentTest()));
}

/// Whether a picture looks like tests/data/pictures/<name>.png. Another driver may draw edges a little differently, so
/// a few pixels in a thousand may differ by more than `tolerance`.
inline testing::AssertionResult LooksLike(const Image& seen, const std::string& name, int tolerance = 16,
                                          double perThousand = 2) {
    Path file = Path(TestPaths::data) / "pictures" / (name + ".png");
    Failure error;
    auto data = ReadFile(file, &error);
    Image wanted = data ? DecodeImage(*data) : Image();
    bool sameSize = wanted.width == seen.width && wanted.height == seen.height;
    size_t off = 0;
    for (size_t i = 0; sameSize && i < seen.pixels.size(); i += 4)
        for (int channel = 0; channel < 4; channel++)
            if (std::abs(seen.pixels[i + channel] - wanted.pixels[i + channel]) > tolerance) {
                off++;
                break;
            }
    if (sameSize && off * 4000.0 <= perThousand * seen.pixels.size()) return testing::AssertionSuccess();
    // Newer systems lack the font of these pictures, and write with another one.
    if (data && !std::filesystem::exists("/usr/share/fonts/truetype/clear-sans")) {
        [] { GTEST_SKIP() << "The picture was made with Clear Sans, which is not installed."; }();
        return testing::AssertionSuccess();
    }
    std::string difference = !data       ? error.ForLog()
                             : !sameSize ? fmt::format("{} x {} pixels instead of {} x {}", seen.width, seen.height,
                                                       wanted.width, wanted.height)
                                         : fmt::format("{} pixels differ from {}", off, file.string());
    return testing::AssertionFailure() << difference << "; see " << detail::KeepPicture(seen, name)
                                       << " and take it over when it is right";
}

} // namespace lumora
