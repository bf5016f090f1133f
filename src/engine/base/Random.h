#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace lumora {

/// The same numbers from the same seed on every device.
class Random {
public:
    explicit Random(uint64_t seed) : state(seed) {}
    uint32_t Next();
    /// A whole number from 0 up to, but not including, `limit`.
    int Below(int limit);
    /// From 0 up to, but not including, 1.
    float Fraction();

private:
    uint64_t state;
};

/// The same number for the same text on every device.
uint32_t TextHash(std::string_view text);

/// A random (version 4) identifier: "xxxxxxxx-xxxx-4xxx-yxxx-xxxxxxxxxxxx".
std::string NewUuid();

} // namespace lumora
