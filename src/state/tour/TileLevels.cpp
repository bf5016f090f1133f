#include "state/tour/TileLevels.h"

#include <fmt/format.h>

#include <cmath>
#include <cstdlib>
#include <limits>
#include <string_view>

namespace lumora {

void TileLevels::Choose() {
    constexpr int target = 2048;
    widthFactors.clear();
    chosen = 0;
    int nearest = std::numeric_limits<int>::max();
    for (size_t place = 0; place < widths.size(); place++) {
        int width = widths[place], distance = std::abs(width - target);
        widthFactors.push_back(45 / (std::atan(static_cast<float>(target) / width) * 57.29578f));
        // At an equal distance the sharper level wins.
        if (distance > nearest || (distance == nearest && width < target)) continue;
        nearest = distance;
        chosen = static_cast<int>(place);
    }
}

std::string TileLevels::Address(int level, const TilePlace& tile) const {
    static constexpr std::string_view faceLetters = "frblud";
    auto value = [&](char token, size_t digits) -> std::string {
        const char* eye = tile.leftEye ? "l" : "";
        switch (token) {
        case 'c': return fmt::format("{}{}", tile.face, eye);
        case 'C': return fmt::format("{}{}", tile.face + 1, eye);
        case 's': return std::string(1, faceLetters[tile.face]);
        case 'l':
        case 'L':
        case 'r': return std::to_string(first + level);
        case 'x': return fmt::format("{:0{}}", tile.column, digits);
        case 'X': return fmt::format("{:0{}}", tile.column + 1, digits);
        case 'y': return fmt::format("{:0{}}", tile.row, digits);
        case 'Y': return fmt::format("{:0{}}", tile.row + 1, digits);
        default: return {};
        }
    };

    const std::string& pattern = patterns.size() == 1 ? patterns[0] : patterns.at(level);
    std::string address;
    for (size_t i = 0; i < pattern.size(); i++) {
        // Zeros in a token ask for leading zeros: "%00X" is 001, 002 and so on.
        size_t token = pattern[i] == '%' ? pattern.find_first_not_of('0', i + 1) : std::string::npos;
        std::string found = token == std::string::npos ? std::string() : value(pattern[token], token - i);
        if (found.empty())
            address += pattern[i];
        else
            i = token;
        address += found;
    }
    return address;
}

} // namespace lumora
