#pragma once

#include "engine/graphics/FrameReader.h"

#include <csetjmp>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

// Readers for each kind of file. They throw std::runtime_error with the reason.
Image ReadJpeg(std::string_view data, int largestSide);
Image ReadPng(std::string_view data, int largestSide);
Image ReadWebp(std::string_view data, int largestSide);
std::unique_ptr<FrameReader> OpenGif(std::string_view data);
/// Null for a still picture.
std::unique_ptr<FrameReader> OpenAnimatedWebp(std::string_view data);
Image FirstFrame(FrameReader& reader, int largestSide);
glm::ivec2 ReadJpegSize(std::string_view data);
glm::ivec2 ReadWebpSize(std::string_view data);

/// Takes a picture row by row from the top. When the picture is too large, it keeps the mean of each block of pixels,
/// so that only the smaller picture is ever in memory.
class RowWriter {
public:
    RowWriter(int width, int height, int largestSide);
    /// Room for the next row, four bytes a pixel.
    uint8_t* Next();
    /// Takes the row that was written there.
    void Done(bool multiplied);
    Image Take();

private:
    void AddToBlocks();
    Image image;
    int width, height, block, row = 0;
    std::vector<uint8_t> wideRow;
    std::vector<uint32_t> sums;
};

/// Multiplies the colours by the opacity.
void Multiply(uint8_t* pixels, size_t count);

/// Calls functions of a C library that leaves them with longjmp when it fails. Nothing with a destructor may live
/// inside such a call.
class JumpingCalls {
public:
    template <class F> void Run(F call) {
        if (setjmp(place)) throw Failed(Failure::Kind::Damaged, reason);
        call();
    }
    /// Called by the library's error callback.
    [[noreturn]] void Fail(const char* text) {
        snprintf(reason, sizeof reason, "%s", text);
        longjmp(place, 1);
    }

private:
    jmp_buf place;
    char reason[256] = "";
};

} // namespace lumora
