/*
 * Gives repeatable numbers from a seed, a hash of a text, and identifiers from RandomBytes, which
 * do not depend on a seed.
 */
#include "engine/base/Random.h"

#include "engine/base/Digests.h"

#include <fmt/format.h>

namespace lumora {

uint32_t Random::Next() {
    // SplitMix64 uses whole numbers only, so every machine gets the same result.
    uint64_t mixed = state += 0x9E3779B97F4A7C15;
    mixed = (mixed ^ mixed >> 30) * 0xBF58476D1CE4E5B9;
    mixed = (mixed ^ mixed >> 27) * 0x94D049BB133111EB;
    return uint32_t((mixed ^ mixed >> 31) >> 32);
}

// Scales 32 bits down to the range: 0x80000000 with limit 10 gives 5. A limit of 0 or less gives 0
// and uses up no number.
int Random::Below(int limit) { return limit > 0 ? int(uint64_t(Next()) * uint64_t(limit) >> 32) : 0; }
// 24 bits fit a float exactly; more could round up to 1.
float Random::Fraction() { return float(Next() >> 8) / float(1 << 24); }

uint32_t TextHash(std::string_view text) {
    uint32_t hash = 2166136261; // FNV-1a
    for (unsigned char byte : text) hash = (hash ^ byte) * 16777619;
    return hash;
}

std::string NewUuid() {
    std::string bytes = RandomBytes(16);
    // Sets the version and, two bytes on, the variant: 0xAB becomes 0x4B here, and 0xFF becomes
    // 0xBF there.
    bytes[6] = char((bytes[6] & 0x0F) | 0x40);
    bytes[8] = char((bytes[8] & 0x3F) | 0x80);
    std::string text;
    for (size_t at = 0; at < bytes.size(); at++) {
        if (at == 4 || at == 6 || at == 8 || at == 10) text += '-';
        text += fmt::format("{:02x}", uint8_t(bytes[at]));
    }
    return text;
}

} // namespace lumora
