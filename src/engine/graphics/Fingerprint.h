#pragma once

#include <atomic>
#include <cstdint>
#include <cstring>
#include <string_view>
#include <type_traits>

namespace lumora {

/// A number that represents a sequence of values. Equal sequences give the same number, and different ones practically
/// never do.
class Fingerprint {
public:
    /// Only for types without gaps between their fields.
    template <class T>
    requires std::is_trivially_copyable_v<T> &&(!std::is_pointer_v<T>)Fingerprint& Add(const T& value) {
        return AddBytes(&value, sizeof value);
    }
    Fingerprint& Add(std::string_view text) { return Add(text.size()).AddBytes(text.data(), text.size()); }
    uint64_t Value() const { return value; }

    /// A new number for a state of something that is too large to compare, such as a texture. Unlike an address, it is
    /// never used again. Any thread.
    static uint64_t NewVersion() {
        static std::atomic<uint64_t> last = 0;
        return ++last;
    }

private:
    Fingerprint& AddBytes(const void* bytes, size_t count) {
        auto* from = static_cast<const char*>(bytes);
        for (; count > 0; from += sizeof(uint64_t)) {
            uint64_t word = 0;
            size_t part = count < sizeof word ? count : sizeof word;
            std::memcpy(&word, from, part);
            count -= part;
            // Both steps are reversible. So two sequences that differ in a single word always give different numbers.
            value = (value ^ word) * 0x9E3779B97F4A7C15u;
            value ^= value >> 32;
        }
        return *this;
    }
    uint64_t value = 0x243F6A8885A308D3u;
};

} // namespace lumora
