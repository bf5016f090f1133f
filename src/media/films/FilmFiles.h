#pragma once

#include "engine/video/VideoPlayer.h"

namespace lumora {

/// User and password are moved from the address into a header. The film's name tells how opacity is packed, unless the
/// caller knows.
void OpenFilm(VideoPlayer& player, const Address& address, bool autoPlay,
              VideoPlayer::AlphaPacking known = VideoPlayer::AlphaPacking::None);

} // namespace lumora
