#pragma once

#include "engine/net/Http.h"
#include "media/maps/MapTiles.h"

#include <optional>
#include <string>
#include <string_view>

namespace lumora {

/// A server for the tiles of a map of the earth.
struct MapProvider {
    /// The type for a tour's names of a provider and its style: "osm.Mapnik", "google.Terrain", "Custom". An unknown
    /// one becomes OpenStreetMap.
    static std::string_view ResolveMapType(std::string_view provider, std::string_view style);
    /// The type that needs no key. It replaces types that can't be used.
    static constexpr std::string_view usualType = "osm.Mapnik";

    /// Empty when the type needs a key and there is none.
    static std::optional<MapProvider> OfType(std::string_view type, std::string_view key = {});
    /// A server of the tour's own. Its address, with {z}, {x}, {y} and maybe {s}, is relative to the tour's folder.
    static std::optional<MapProvider> Custom(std::string address);

    /// Some providers require a session before the first tile, and forbid storing tiles.
    std::optional<HttpRequest> sessionRequest;
    /// False when the answer holds no session.
    bool TakeSession(const HttpResponse& answer);

    MapTileSource Tiles() const;
    std::string attribution;
    /// An address with {zoom}, {x} and {y}.
    std::string address;
    int finestLevel = 20;
};

} // namespace lumora
