#include "media/films/FilmFiles.h"

#include "engine/base/Texts.h"
#include "engine/net/Http.h"
#include "foundation/storage/VideoAddresses.h"

namespace lumora {

void OpenFilm(VideoPlayer& player, std::string_view address, bool autoPlay, VideoPlayer::AlphaPacking known) {
    AlphaPacking packing = CreateMediaReference(address).alpha;
    player.alphaPacking = packing == AlphaPacking::LeftRight   ? VideoPlayer::AlphaPacking::LeftRight
                          : packing == AlphaPacking::TopBottom ? VideoPlayer::AlphaPacking::TopBottom
                                                               : VideoPlayer::AlphaPacking::None;
    if (known != VideoPlayer::AlphaPacking::None) player.alphaPacking = known;
    VideoPlayer::Source source;
    source.address = SetVideoCredentials(address, source.headers);
    player.Open(std::move(source), autoPlay);
}

std::string FilmName(std::string_view address) {
    std::string plain = WithoutCredentials(address);
    plain.resize(std::min(plain.find('?'), plain.size()));
    return UnescapeUrl(plain.substr(plain.find_last_of('/') + 1));
}

} // namespace lumora
