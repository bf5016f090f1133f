/*
 * Describes tile servers for maps of the earth as an address pattern, a credit and a finest level.
 * ResolveMapType turns a tour's names into a type, from which OfType makes a provider; the type
 * Custom needs an address and goes through Custom instead. When a provider has a sessionRequest,
 * its answer must pass through TakeSession before Tiles is called, because Tiles copies the
 * address as it is at that moment.
 */
#include "media/maps/MapProvider.h"

#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "foundation/storage/Addresses.h"
#include "state/tour/TourState.h"

#include <fmt/format.h>
#include <nlohmann/json.hpp>

namespace lumora {

namespace {

constexpr const char* openStreetMapCredit = "© OpenStreetMap contributors";

// The key must already be escaped for an address. It goes into the session request as well as the
// tile pattern; the session itself is added later by TakeSession.
MapProvider GoogleTiles(std::string_view type, const std::string& key) {
    Json wanted{{"mapType", type == "google.Satellite" ? "satellite"
                            : type == "google.Terrain" ? "terrain"
                                                       : "roadmap"},
                {"language", "en-US"},
                {"region", "US"}};
    if (type == "google.Terrain") wanted["layerTypes"] = {"layerRoadmap"};
    return {.sessionRequest =
                HttpRequest{.address = TourState::Named("https://tile.googleapis.com/v1/createSession?key=" + key),
                            .method = "POST",
                            .body = WriteJson(wanted),
                            .headers = {{"Content-Type", "application/json"}},
                            .timeout = 10},
            .attribution = "Map data © Google",
            .address = "https://tile.googleapis.com/v1/2dtiles/{zoom}/{x}/{y}?key=" + key};
}

MapProvider MapboxTiles(bool satellite, const std::string& key) {
    // Doubled braces come out of fmt as single ones, so {zoom}, {x} and {y} remain for Tiles to
    // fill, while the two plain {} take the style and the key.
    return {.attribution = satellite ? "© Mapbox © OpenStreetMap © Maxar" : "© Mapbox © OpenStreetMap",
            .address =
                fmt::format("https://api.mapbox.com/styles/v1/mapbox/{}/tiles/256/{{zoom}}/{{x}}/{{y}}?access_token={}",
                            satellite ? "satellite-v9" : "streets-v12", key)};
}

} // namespace

std::string_view MapProvider::ResolveMapType(std::string_view providerName, std::string_view styleName) {
    std::string provider = LowerAscii(providerName), style = LowerAscii(styleName);
    if (provider == "openstreetmap") return style == "outdoors" ? "OpenTopoMap.OpenTopoMap" : usualType;
    // A style that starts with "google" decides for Google even if the provider is another one,
    // except for OpenStreetMap, which has already returned. Without the prefix "googlesatellite"
    // is read as "satellite", and a bare "google" ends as the relief map.
    if (provider == "googlemap" || provider == "googleapi" || provider == "google" || style.starts_with("google")) {
        if (style.starts_with("google")) style.erase(0, 6);
        if (style == "satellite" || style == "hybrid") return "google.Satellite";
        return style == "terrain" ? "google.Terrain" : "google.Relief";
    }
    if (provider == "mapbox") return style == "satellite" ? "Mapbox.Satellite" : "Mapbox.Map";
    if (provider == "custom") return "Custom";
    Log::Warning("[MapManager] Unknown map provider '{:.60}', falling back to OpenStreetMap", provider);
    return usualType;
}

std::optional<MapProvider> MapProvider::OfType(std::string_view type, std::string_view key) {
    if (type == usualType)
        return MapProvider{.attribution = openStreetMapCredit,
                           .address = "https://tile.openstreetmap.org/{zoom}/{x}/{y}.png",
                           .finestLevel = 19};
    if (type == "OpenTopoMap.OpenTopoMap")
        return MapProvider{.attribution = fmt::format("{}, SRTM · © OpenTopoMap (CC-BY-SA)", openStreetMapCredit),
                           .address = "https://a.tile.opentopomap.org/{zoom}/{x}/{y}.png",
                           .finestLevel = 17};
    // The types above work without a key and those below do not, so a new type belongs on the side
    // of this check that suits it.
    if (key.empty()) return {};
    if (type.starts_with("google.")) return GoogleTiles(type, EscapeUrl(key));
    if (type.starts_with("Mapbox.")) return MapboxTiles(type == "Mapbox.Satellite", EscapeUrl(key));
    return {};
}

std::optional<MapProvider> MapProvider::Custom(std::string address) {
    if (address.empty()) return {};
    // Tiles knows only {zoom}, so {z} is renamed, and {s} becomes the fixed server letter a:
    // "{s}/{z}/{x}" turns into "a/{zoom}/{x}". This happens before the tour resolves the address.
    address = TourState::Named(Replace(Replace(std::move(address), "{s}", "a"), "{z}", "{zoom}")).Text();
    if (address.empty()) return {};
    // The tour does not say who owns the map, so the server is named.
    auto parts = Split(WithoutCredentials(address), "/");
    // In a web address the server is the third part, after the scheme and the empty part between
    // the two slashes. Files of the tour itself get no credit.
    bool elsewhere = IsWebAddress(address) && !address.starts_with(TourState::loadingXmlPath) && parts.size() > 2;
    // A port or a query is cut off, so "host:8080" is credited as "host".
    std::string server = elsewhere ? parts[2].substr(0, parts[2].find_first_of(":?")) : "";
    return MapProvider{.attribution = server.empty() ? "" : "© " + server, .address = std::move(address)};
}

bool MapProvider::TakeSession(const HttpResponse& answer) {
    auto json = answer.Ok() ? ParseJson(answer.body) : std::nullopt;
    std::string session;
    // A failed answer leaves the address unchanged. A good one lengthens it, so it should be taken
    // only once for each provider.
    if (!json || !Fill(*json, "session", session) || session.empty()) return false;
    address += "&session=" + EscapeUrl(session);
    return true;
}

MapTileSource MapProvider::Tiles() const {
    return {.finestLevel = finestLevel,
            .addresses =
                [pattern = address](MapTile tile) {
                    // The pattern is a copy, so the source does not depend on this provider
                    // staying alive. Level 3, column 4 and row 2 turn "{zoom}/{x}/{y}" into
                    // "3/4/2".
                    std::string filled = pattern;
                    for (auto [token, number] : {std::pair("{zoom}", tile.level), {"{x}", tile.x}, {"{y}", tile.y}})
                        filled = Replace(std::move(filled), token, std::to_string(number));
                    return std::vector{filled};
                },
            .mayBeKept = !sessionRequest};
}

} // namespace lumora
