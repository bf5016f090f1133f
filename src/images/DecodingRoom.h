#pragma once

#include <cstdint>
#include <string_view>

namespace lumora {

/// Memory for a picture on its way from its file to the graphics card. There is enough to keep all workers busy with
/// usual pictures; huge ones take turns.
class DecodingRoom {
public:
    explicit DecodingRoom(std::string_view file);
    DecodingRoom(const DecodingRoom&) = delete;
    ~DecodingRoom();
    /// False: there is no room now, ask again next frame.
    bool TryEnter();

    /// How many pictures have left in this run, and how many are inside.
    static int64_t Decoded() { return decoded; }
    static int InUse() { return inUse; }

private:
    size_t bytes;
    bool entered = false;
    static inline size_t taken = 0;
    static inline int64_t decoded = 0;
    static inline int inUse = 0;
};

} // namespace lumora
