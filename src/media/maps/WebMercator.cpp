/*
 * Turns degrees into places on the Web Mercator square. Read parses both texts and hands them to
 * Project.
 */
#include "media/maps/WebMercator.h"

#include "engine/base/Texts.h"

namespace lumora {

glm::dvec2 WebMercator::Project(double latitude, double longitude) {
    constexpr double farthestNorth = 85.05112878;
    // At the farthest latitude `north` is pi, or 180 degrees, so y is exactly 0.
    double north = std::atanh(std::sin(glm::radians(std::clamp(latitude, -farthestNorth, farthestNorth))));
    // 190 becomes -170.
    if (std::abs(longitude) > 180) longitude = std::remainder(longitude, 360);
    return 0.5 + glm::dvec2(longitude, -glm::degrees(north)) / 360.0;
}

std::optional<glm::dvec2> WebMercator::Read(std::string_view latitude, std::string_view longitude) {
    auto north = ReadNumber(Trim(latitude)), east = ReadNumber(Trim(longitude));
    // The sum is not finite as soon as either number is infinite or NaN.
    if (!north || !east || !std::isfinite(*north + *east)) return {};
    return Project(*north, *east);
}

} // namespace lumora
