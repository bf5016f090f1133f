#pragma once

namespace lumora {

class FollowWithInterval;

/// Once the elements below this pivot are set up: those of the class "draggable" can be pulled out of their canvas, and
/// those of the class "draghandle" move that element, or else the whole canvas.
void InitDragToReposition(FollowWithInterval& follow);

} // namespace lumora
