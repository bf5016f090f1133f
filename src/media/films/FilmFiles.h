#pragma once

#include "engine/video/VideoPlayer.h"

#include <string>
#include <string_view>

namespace lumora {

/// Opens a whole address: user and password leave it for a header, and its name tells how opacity is packed,
/// unless the caller knows.
void OpenFilm(VideoPlayer& player, std::string_view address, bool autoPlay,
              VideoPlayer::AlphaPacking known = VideoPlayer::AlphaPacking::None);

/// The name of its file, as users may read it.
std::string FilmName(std::string_view address);

} // namespace lumora
