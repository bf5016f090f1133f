#pragma once

#include <cstdint>
#include <string_view>

namespace lumora {

/// Memory for one picture on its way from its file to the graphics card. There is enough to keep all workers busy with
/// usual ones; huge ones take turns.
class DecodingRoom {
public:
    explicit DecodingRoom(std::string_view file);
    DecodingRoom(const DecodingRoom&) = delete;
    ~DecodingRoom();
    /// False: ask again next frame.
    bool TryEnter();

    /// Pictures that have left in this run, and those that are inside.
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
