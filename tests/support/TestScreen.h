#pragma once

#include "engine/base/Maths.h"
#include "support/TemporaryFolder.h"

#include <string>

namespace lumora {

/// A screen of its own that nobody sees, without a window manager: a window's pixels are the screen's.
class TestScreen {
public:
    TestScreen(int width, int height);
    TestScreen(const TestScreen&) = delete;
    ~TestScreen();
    /// For the variable DISPLAY.
    const std::string& Name() const { return name; }
    /// The colour that it shows now, counted from the upper left.
    glm::ivec3 Pixel(int x, int y) const;

private:
    TemporaryFolder folder;
    std::string name;
    int process = 0;
};

} // namespace lumora
