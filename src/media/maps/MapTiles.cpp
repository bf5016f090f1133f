/*
 * Holds a picture for each tile that a view needs and lays them out whenever the view reports a
 * change. Refresh chooses a level, holds the tiles that cover the view and drops the rest; Hold
 * starts the loading, through the cache for the earth and from the tour for plans and pictures. A
 * finished load ends in Settle, whose redraw leads to the next Refresh, where replaced tiles can
 * go. The held tiles are sorted by level first, and their drawing order follows from that.
 */
#include "media/maps/MapTiles.h"

#include "content/CacheManager.h"
#include "content/InternetManager.h"
#include "engine/base/Log.h"
#include "engine/net/Http.h"
#include "state/tour/TourState.h"

#include <fmt/format.h>

#include <set>

namespace lumora {

MapTiles& MapTiles::Create(MapView& view, const Colour& ground) {
    Object& object = Rectangle::Create("TileHolder", view.Place()).Fill().GetObject();
    object.SetSiblingIndex(0);
    object.Add<Plate>().SetTint(ground);
    object.Add<Clip>();
    auto& tiles = object.Add<MapTiles>();
    tiles.view = view;
    view.onUpdated.Add(tiles, [&tiles] { tiles.Refresh(); });
    InternetManager::onInternetAvailable.Add(tiles, [&tiles] { tiles.AskAgain(); });
    return tiles;
}

void MapTiles::SetSource(MapTileSource newSource) {
    // Tiles are known only by level, column and row, so those of the old source would be taken for
    // tiles of the new one if they stayed.
    OnDisable();
    source = std::move(newSource);
    view->Redraw();
}

void MapTiles::SetRadii(glm::vec4 radii) {
    Get<Plate>()->SetRadii(radii);
    // The clip has one radius for all corners. With the smallest, no corner is cut more than was
    // asked.
    Get<Clip>()->radius = std::min({radii.x, radii.y, radii.z, radii.w});
}

void MapTiles::OnDisable() {
    // The map is emptied before the pictures are destroyed, so nothing that runs meanwhile can
    // find a dying tile in it.
    for (auto& [tile, own] : std::exchange(held, {}))
        if (own.picture) own.picture->GetObject().Destroy();
}

bool MapTiles::Has(State state) const {
    return std::ranges::any_of(held, [&](auto& entry) { return entry.second.state == state; });
}

void MapTiles::AskAgain() {
    // A failed tile is forgotten altogether, so the next Refresh finds it new and loads it again.
    std::erase_if(held, [](auto& entry) {
        if (entry.second.state != State::Failed) return false;
        entry.second.picture->GetObject().Destroy();
        return true;
    });
    view->Redraw();
}

int MapTiles::Level() const {
    float wanted = std::round(view->Zoom());
    if (source.kind != MapTileSource::Kind::Earth) {
        Canvas* canvas = Canvas::Of(GetObject());
        // With a unit scale of 2, zoom 2.3 gives ceil(2.3 + 1) = 4. The earth would take level 2
        // here, which keeps its lettering near the intended size.
        wanted = std::ceil(view->Zoom() + std::log2(canvas ? canvas->Outermost().UnitScale() : 1));
    }
    // However large an author makes the map, no more tiles than this are shown side by side.
    constexpr double mostTilesAcross = 16;
    glm::dvec2 seen = view->Seen().Size();
    // Level n has 2^n tiles across the square. A view that sees a quarter of it may therefore use
    // level log2(16 / 0.25) = 6 at most. If the view has no size, this is infinite and the wanted
    // level stands.
    double affordable = std::floor(std::log2(mostTilesAcross / std::max(seen.x, seen.y)));
    return int(std::clamp(std::min<double>(wanted, affordable), 0.0, double(source.finestLevel)));
}

MapArea MapTiles::AreaOf(MapTile tile) const {
    // At level 2 a side is 0.25, so the tile in column 3 and row 1 starts at 0.75, 0.25.
    double side = std::exp2(-tile.level);
    glm::dvec2 corner = glm::dvec2(tile.x, tile.y) * side;
    return {corner, corner + (source.kind == MapTileSource::Kind::Picture ? source.extent : glm::dvec2(side))};
}

std::vector<MapTile> MapTiles::Covering(int level) const {
    MapArea seen = view->Seen();
    // The earth is drawn once more on both sides.
    glm::dvec2 beside(source.kind == MapTileSource::Kind::Earth, 0);
    // A view from 0.3 to 0.6 at level 2 gives floor(1.2) = 1 and ceil(2.4) = 3, hence columns 1
    // and 2. For the earth, columns can run from -4 to 7 at this level; rows never leave the map.
    glm::ivec2 first = glm::floor(glm::max(seen.min, -beside) * std::exp2(level));
    glm::ivec2 end = glm::ceil(glm::min(seen.max, source.extent + beside) * std::exp2(level));
    std::vector<MapTile> tiles;
    for (int y = first.y; y < end.y; y++)
        for (int x = first.x; x < end.x; x++) tiles.push_back({level, x, y});
    return tiles;
}

bool MapTiles::IsSeen(MapTile tile) const {
    MapArea area = AreaOf(tile), seen = view->Seen();
    return glm::all(glm::lessThan(area.min, seen.max)) && glm::all(glm::lessThan(seen.min, area.max));
}

void MapTiles::Refresh() {
    if (!source.addresses) return;
    // Tiles of levels that a zoom only passes are not requested.
    if (!view->Zooming()) {
        std::set<MapTile> wanted;
        bool complete = true;
        // The inner loop usually runs once. Where a plan's tile has failed, it goes on to the
        // coarser tile around it, at most up to level 0: level 3, column 5, row 2 is replaced by
        // level 2, column 2, row 1.
        for (MapTile tile : Covering(Level()))
            for (;; tile = {tile.level - 1, tile.x / 2, tile.y / 2}) {
                wanted.insert(tile);
                Hold(tile);
                if (held[tile].state == State::Failed && source.kind == MapTileSource::Kind::Plan && tile.level > 0)
                    continue;
                complete &= held[tile].state == State::Shown;
                break;
            }
        std::erase_if(held, [&](auto& entry) {
            auto& [tile, own] = entry;
            // Until all wanted tiles are shown, loaded ones of other levels stay while they are in
            // view, so that a zoom leaves no holes. A wanted tile of the earth that failed also
            // counts as not shown.
            if (wanted.contains(tile) || (!complete && own.state == State::Shown && IsSeen(tile))) return false;
            own.picture->GetObject().Destroy();
            return true;
        });
    }
    // This also runs during a zoom, so the tiles already held move and grow with the view.
    for (auto& [tile, own] : held) Lay(tile, *own.picture);
}

void MapTiles::Hold(MapTile tile) {
    auto [entry, isNew] = held.try_emplace(tile);
    if (!isNew) return;
    Object& object =
        Rectangle::Create(fmt::format("Tile_{}_{}_{}", tile.level, tile.x, tile.y), GetObject()).GetObject();
    // Finer tiles lie over coarser ones.
    object.SetSiblingIndex(int(std::distance(held.begin(), entry)));
    // The picture must be in the entry before loading starts, since AskCache and AskTour reach it
    // through the map of held tiles.
    entry->second.picture = object.Add<ImageView>();
    entry->second.picture->pointerTarget = false;
    if (source.kind == MapTileSource::Kind::Earth)
        entry->second.picture->StartRoutine(AskCache(tile));
    else
        AskTour(tile, 0, likeliest);
}

Routine MapTiles::AskCache(MapTile tile) {
    int across = 1 << tile.level;
    // Columns beside the map wrap around: at level 2, column -1 becomes (-1 + 4) % 4 = 3 and
    // column 4 becomes 0. The key keeps the unwrapped column, by which Lay finds the place of the
    // copy.
    std::string address = source.addresses({tile.level, (tile.x + across) % across, tile.y}).front();
    FileRequest file = co_await CacheManager::LoadAsset(
        TourState::Named(address),
        {.saveToCache = source.mayBeKept, .freshFor = std::chrono::weeks(1), .kind = CacheOptions::Kind::Picture});
    ImageView& picture = *held[tile].picture;
    if (file.loaded) {
        picture.SetTexture(std::get<TexturePtr>(file.loadedAsset));
    } else {
        // Settle sets anyFailed only afterwards, so the first failure is logged and later ones are
        // not.
        if (!anyFailed) Log::Info("[MapTiles] Tiles stay blank. {}: {}", WithoutSecrets(address), file.errorMessage);
        // An outline on a blank tile shows that the map moves.
        auto& outline = picture.GetObject().Add<Plate>().SetBorder(1, {0, 0, 0, 0.06f});
        outline.SetTint(Colour(0));
        outline.pointerTarget = false;
    }
    Settle(tile, file.loaded);
}

void MapTiles::AskTour(MapTile tile, size_t attempt, size_t first) {
    auto addresses = source.addresses(tile);
    // The search begins at the address that worked last and goes round: of three addresses with
    // first = 2, it tries 2, 0 and 1. The start is passed along because other tiles may change
    // likeliest in the meantime, and an address could then be skipped.
    size_t index = (first + attempt) % addresses.size();
    bool last = attempt + 1 == addresses.size();
    held[tile].picture->Load({.address = TourState::Named(addresses[index]), .animate = false},
                             [=, this](const ImageResult& image) {
                                 if (!image && !last) return AskTour(tile, attempt + 1, first);
                                 if (image) likeliest = index;
                                 Settle(tile, bool(image));
                             });
}

void MapTiles::Settle(MapTile tile, bool shown) {
    held[tile].state = shown ? State::Shown : State::Failed;
    view->Redraw();
    // Nothing turns anyFailed off again, not even a new source, so onFailed is raised at most
    // once.
    if (!shown && !std::exchange(anyFailed, true)) onFailed();
}

void MapTiles::Lay(MapTile tile, ImageView& picture) const {
    // The edges of pictures are soft: without this overlap the ground would show between them.
    constexpr double overlap = 0.7;
    // The tile is also cut to the view: seen from very near, its corners have coordinates too large to be exact.
    MapArea whole = AreaOf(tile), seen = view->Seen();
    // Dividing by the scale makes the overlap 0.7 units of the rectangle at every zoom.
    double margin = overlap / view->Scale();
    MapArea shown{glm::max(whole.min, seen.min - 4 * margin) - margin,
                  glm::min(whole.max, seen.max + 4 * margin) + margin};
    if (source.kind != MapTileSource::Kind::Earth)
        shown = {glm::max(shown.min, 0.0), glm::min(shown.max, source.extent)};
    // The cut can turn a held tile outside the view inside out; it gets an empty size instead of a
    // negative one.
    shown.max = glm::max(shown.min, shown.max);
    picture.Place().Pin({0.5f, 0.5f}, view->PointOf(shown.Centre()), shown.Size() * view->Scale());
    // The part is measured from the tile's lower left corner, whereas places on the map count from
    // the top, so y is taken from the lower edges.
    glm::dvec2 corner(shown.min.x - whole.min.x, whole.max.y - shown.max.y);
    picture.SetPart({corner / whole.Size(), shown.Size() / whole.Size()});
}

} // namespace lumora
