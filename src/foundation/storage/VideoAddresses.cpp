/*
 * Draws from a film's address what is needed to show and request it. The packing comes from the
 * file name, and a user and password move from the address into a Basic Authorization header. The
 * functions share no state.
 */
#include "foundation/storage/VideoAddresses.h"

#include "engine/base/Digests.h"
#include "engine/base/Texts.h"

#include <algorithm>

namespace lumora {

MediaReference CreateMediaReference(std::string_view url) {
    MediaReference media{std::string(url)};
    // The query goes first, so that a slash or dot in it cannot be mistaken for part of the path.
    std::string name = LowerAscii(url.substr(0, url.find('?')));
    // Without a slash find_last_of gives npos, and npos + 1 wraps to 0, so nothing is erased.
    name.erase(0, name.find_last_of("/\\") + 1);
    name.resize(std::min(name.rfind('.'), name.size()));

    if (name.ends_with("_alr")) media.alpha = AlphaPacking::LeftRight;
    if (name.ends_with("_atb")) media.alpha = AlphaPacking::TopBottom;
    if (name.find("_180") != std::string::npos || name.find("_360") != std::string::npos) {
        if (name.ends_with("_lr")) media.stereo = StereoPacking::LeftRight;
        if (name.ends_with("_tb")) media.stereo = StereoPacking::TopBottom;
    }
    return media;
}

bool IsVideoService(std::string_view url) {
    if (!url.starts_with("https://")) return false;
    for (std::string_view host : {"youtube.com", "youtu.be", "vimeo.com"})
        if (url.find(host) != std::string_view::npos) return true;
    return false;
}

std::string SetVideoCredentials(std::string_view url, std::vector<std::pair<std::string, std::string>>& headers) {
    // Done before any return, so that a header from an earlier address does not go along with this
    // one.
    std::erase_if(headers, [](auto& header) { return header.first == "Authorization"; });
    constexpr std::string_view scheme = "https://";
    if (!StartsWithIgnoringCase(url, scheme)) return std::string(url);
    std::string_view rest = url.substr(scheme.size());
    // Only the part before the path, query or fragment is searched, as an "@" further on belongs
    // to the film's address.
    size_t at = rest.substr(0, rest.find_first_of("/?#")).rfind('@');
    if (at == std::string_view::npos) return std::string(url);

    // User name and password are escaped one by one, so that a password may hold a ":".
    auto pieces = Split(rest.substr(0, at), ":");
    // When either piece is missing or empty no header is added, but the address still loses the
    // part before the "@".
    if (pieces.size() == 2 && !pieces[0].empty() && !pieces[1].empty())
        headers.emplace_back("Authorization",
                             "Basic " + ToBase64(UnescapeUrl(pieces[0]) + ":" + UnescapeUrl(pieces[1])));
    return std::string(scheme).append(rest.substr(at + 1));
}

} // namespace lumora
