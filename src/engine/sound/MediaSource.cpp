#include "engine/sound/MediaSource.h"

#include "engine/net/Http.h"

namespace lumora {

MediaSource MediaSource::Prepared() const {
    HttpRequest request{.address = address, .headers = headers};
    Http::Prepare(request);
    return {std::move(request.address), std::move(request.headers)};
}

} // namespace lumora
