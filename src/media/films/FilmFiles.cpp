/*
 * Opens a film in a player, after working out how its opacity is packed and where it is read from.
 * The packing comes from the address as given, even if a stored copy then takes its place.
 */
#include "media/films/FilmFiles.h"

#include "foundation/edition/Customization.h"
#include "foundation/storage/VideoAddresses.h"
#include "state/tour/TourState.h"

namespace lumora {

/// The stored copy of a film: a tour on this device that names a film on the web may include it.
static Address StoredCopyOf(const Address& address) {
    std::string name = address.Name();
    // With an error code, a path that cannot be examined counts as missing instead of throwing.
    std::error_code problem;
    // The folders are tried in order, and the first one with a file of this name wins.
    if (Customization::Get().appSettings.overrideVideosFromStorage && TourState::tour.OnDisk() && address.OnWeb() &&
        !name.empty())
        for (const char* folder : {"", "media/", "videos/"})
            if (Address copy = TourState::Named(folder + name); std::filesystem::exists(copy.File(), problem))
                return copy;
    return address;
}

void OpenFilm(VideoPlayer& player, const Address& address, bool autoPlay, VideoPlayer::AlphaPacking known) {
    AlphaPacking packing = CreateMediaReference(address.Text()).alpha;
    player.alphaPacking = packing == AlphaPacking::LeftRight   ? VideoPlayer::AlphaPacking::LeftRight
                          : packing == AlphaPacking::TopBottom ? VideoPlayer::AlphaPacking::TopBottom
                                                               : VideoPlayer::AlphaPacking::None;
    if (known != VideoPlayer::AlphaPacking::None) player.alphaPacking = known;
    VideoPlayer::Source source;
    Address film = StoredCopyOf(address);
    // The headers are filled in this call, so it has to come before the source is moved into the
    // player.
    source.address = film.ServedAt(SetVideoCredentials(film.Text(), source.headers));
    player.Open(std::move(source), autoPlay);
}

} // namespace lumora
