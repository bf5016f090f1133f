#include "media/films/FilmFiles.h"

#include "engine/base/Texts.h"
#include "engine/net/Http.h"
#include "foundation/edition/Customization.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/VideoAddresses.h"
#include "state/tour/TourState.h"

namespace lumora {

/// The stored copy of a film: a tour on this device that names a film on the web may include it.
static std::string StoredCopyOf(std::string_view address) {
    const std::string& tour = TourState::loadingXmlPath;
    if (Customization::Get().appSettings.overrideVideosFromStorage && tour.starts_with("file:") &&
        IsWebAddress(address) && !FilmName(address).empty())
        for (const char* folder : {"", "media/", "videos/"})
            if (auto copy = FullUrl(folder + FilmName(address), tour);
                copy.starts_with("file:") && !LocalFileMissing(copy))
                return copy;
    return std::string(address);
}

void OpenFilm(VideoPlayer& player, std::string_view address, bool autoPlay, VideoPlayer::AlphaPacking known) {
    AlphaPacking packing = CreateMediaReference(address).alpha;
    player.alphaPacking = packing == AlphaPacking::LeftRight   ? VideoPlayer::AlphaPacking::LeftRight
                          : packing == AlphaPacking::TopBottom ? VideoPlayer::AlphaPacking::TopBottom
                                                               : VideoPlayer::AlphaPacking::None;
    if (known != VideoPlayer::AlphaPacking::None) player.alphaPacking = known;
    VideoPlayer::Source source;
    source.address = SetVideoCredentials(StoredCopyOf(address), source.headers);
    player.Open(std::move(source), autoPlay);
}

std::string FilmName(std::string_view address) {
    std::string plain = WithoutCredentials(address);
    plain.resize(std::min(plain.find('?'), plain.size()));
    return UnescapeUrl(plain.substr(plain.find_last_of('/') + 1));
}

} // namespace lumora
