#pragma once

#include "engine/video/VideoPlayer.h"

#include <string>
#include <string_view>

namespace lumora {

/// User and password are moved from the address into a header. The film's name tells how opacity is
/// packed, unless the caller knows.
void OpenFilm(VideoPlayer& player, const Address& address, bool autoPlay,
              VideoPlayer::AlphaPacking known = VideoPlayer::AlphaPacking::None);

/// The name of the film's file, in a form for users.
std::string FilmName(std::string_view address);

} // namespace lumora
