#pragma once

#include "engine/net/Http.h"
#include "media/maps/MapTiles.h"

#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// Who serves the tiles of a map of the earth.
struct MapProvider {
    /// What a tour calls a provider and its style, as the id of a type: "osm.Mapnik", "google.Terrain", "Custom". An
    /// unknown one is OpenStreetMap.
    static std::string_view ResolveMapType(std::string_view provider, std::string_view style);
    /// The one that asks for no key: it stands in for those that can't be had.
    static constexpr std::string_view usualType = "osm.Mapnik";

    /// None for a type that needs a key, without one.
    static std::optional<MapProvider> OfType(std::string_view type, std::string_view key = {});
    /// A server of the tour's own. Its address, with {z}, {x}, {y} and maybe {s}, counts from the tour's folder.
    static std::optional<MapProvider> Custom(std::string address, std::string_view tourFolder);

    /// Some want to be asked for a session before the first tile, and allow no copies.
    std::optional<HttpRequest> sessionRequest;
    /// False when the answer holds none.
    bool TakeSession(const HttpResponse& answer);

    MapTileSource Tiles() const;
    std::string attribution;
    /// With {zoom}, {x} and {y}.
    std::string address;
    int finestLevel = 20;
};

} // namespace lumora
