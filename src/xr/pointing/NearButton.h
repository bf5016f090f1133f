#pragma once

#include "engine/base/Maths.h"

namespace lumora {

/// Skins are drawn for a mouse: in a headset, many of their buttons are too small for a hand or a head to stay on. So a
/// ray that meets no button counts for the nearest button of the skin within a small angle. Returns the direction from
/// the ray's start to that button, else the ray's own.
glm::vec3 TowardsNearButton(const Ray& ray, int pointer);

} // namespace lumora
