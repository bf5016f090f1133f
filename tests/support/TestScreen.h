#pragma once

#include "engine/base/Maths.h"
#include "support/TemporaryFolder.h"

#include <string>

namespace lumora {

/// An invisible screen without a window manager, so that a window's pixels are those of the screen.
class TestScreen {
public:
    TestScreen(int width, int height);
    TestScreen(const TestScreen&) = delete;
    ~TestScreen();
    /// The value for the variable DISPLAY.
    const std::string& Name() const { return name; }
    /// The current colour of a pixel, counted from the top left.
    glm::ivec3 Pixel(int x, int y) const;

private:
    TemporaryFolder folder;
    std::string name;
    int process = 0;
};

} // namespace lumora
