#pragma once

#include "foundation/values/Record.h"

namespace lumora {

// Angles as tours count them, in degrees: pan positive to the left, tilt positive up.

/// The main camera's pan: [-180, 180), 0 straight ahead.
float GetCameraPan();
/// The main camera's pan as seen from the node's north, not wrapped. North is given as the scene counts it: positive to
/// the right.
inline float GetCameraPanNorth(float northYaw) { return GetCameraPan() + northYaw; }
float GetCameraTilt();
/// [0, 360).
float GetCameraRoll();

/// Which angle a tour means by "field of view".
enum FovMode { VerticalFov = 0, HorizontalFov = 1, DiagonalFov = 2 };
/// The main camera's field of view as the tour counts it.
float GetCameraFov(int fovMode);
/// The camera's vertical angle for a tour's field of view; aspect 0: that of the screen.
float CalculateVerticalFOV(float fov, int fovMode, float aspect = 0);

/// The angle of a point in a flat picture. The point is given in percent of half the picture's size.
float FromPercentageToAngle(float percentage, float ratio);
/// Pan and tilt of a place in a node: the given angles, or those that follow from percentages in a flat picture.
std::pair<float, float> AnglesInNode(const Record& node, float pan, float tilt);

} // namespace lumora
