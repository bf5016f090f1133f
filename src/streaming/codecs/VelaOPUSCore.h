#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// Opus packets of 20 milliseconds, and several of them in one piece of data.
class VelaOPUSCore {
public:
    /// Samples of one channel in this many milliseconds. Throws for a rate that isn't 8000, 16000, 24000 or 48000.
    static int GetFrameSize(int sampleRate, double milliseconds = 20);
    /// Writes the packets one after another, each behind its length in four bytes.
    static std::string EncodeMultipleByteArrays(const std::vector<std::string>& packets);
    /// Empty when the data have another form. The last packet may be cut off.
    static std::optional<std::vector<std::string_view>> DecodeMultipleByteArrays(std::string_view data);
};

} // namespace lumora
