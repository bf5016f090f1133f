#pragma once

#include "engine/ui/Rectangle.h"
#include "foundation/values/Record.h"

namespace lumora {

// Angles as tours count them, in degrees: pan positive to the left, tilt positive up.

/// Of the main camera: [-180, 180), 0 straight ahead.
float GetCameraPan();
/// The same from the node's north on, not wrapped.
inline float GetCameraPanNorth(float northPan) { return GetCameraPan() - northPan; }
float GetCameraTilt();
/// [0, 360).
float GetCameraRoll();

/// Which angle a tour means by "field of view".
enum FovMode { VerticalFov = 0, HorizontalFov = 1, DiagonalFov = 2 };
/// The main camera's field of view as the tour counts it.
float GetCameraFov(int fovMode);
/// The camera's vertical angle for a tour's field of view; aspect 0: that of the screen.
float CalculateVerticalFOV(float fov, int fovMode, float aspect = 0);

/// The angle under which the main camera sees the lower edge of a rectangle.
float CalculateHorizontalFoV(const Rectangle& rectangle);
/// How much larger it must become to span the target angle.
float CalculateScaleForTargetFoV(const Rectangle& rectangle, float targetAngle);
/// Where a point of a flat picture lies, given in percent of its half size.
float FromPercentageToAngle(float percentage, float ratio);
/// Pan and tilt of a place in a node: as they are written, or from the percentages of a flat picture.
std::pair<float, float> AnglesInNode(const Record& node, float pan, float tilt);

} // namespace lumora
