/*
 * Makes the maps of a guided session show the same area. Update sends the visible area as text
 * while someone watches or the session is locking, and ReceiveSync shows an area that arrives.
 * What a viewer saw before the first one is kept and shown again when viewing ends.
 */
#include "media/maps/MapWatcher.h"

#include "engine/base/Clock.h"
#include "engine/base/Texts.h"
#include "engine/scene/MethodTable.h"
#include "foundation/ports/GuidedSession.h"

namespace lumora {

[[maybe_unused]] static const bool mapRepeatable = MethodTable::AddRepeatable<MapWatcher>(
    "ReceiveSync", [](MapWatcher& watcher, std::string_view part) { watcher.ReceiveSync(part); });

void MapWatcher::Update() {
    // A moving map is followed in steps. One that rests is told again for those who have just begun to watch.
    constexpr double pause = 0.2, rest = 1;
    SessionStatus session = GuidedSession::Get().Status();
    if (own && !session.viewing) Show(*std::exchange(own, {}));
    if (!session.joined || !(session.viewed || session.locking) || Time::Now() - lastReport < pause) return;
    MapArea seen = Get<MapView>()->Seen();
    std::string part = fmt::format("{:.6f} {:.6f} {:.6f} {:.6f}", seen.min.x, seen.min.y, seen.max.x, seen.max.y);
    // The texts are compared, so a movement too small for six decimals counts as rest.
    if (part == told && Time::Now() - lastReport < rest) return;
    lastReport = Time::Now();
    told = part;
    GuidedSession::Get().SendClick("MapWatcher", GetObject(), Type().name, "ReceiveSync", part);
}

void MapWatcher::ReceiveSync(std::string_view part) {
    std::vector<double> corners;
    for (auto& number : Split(part, " ")) corners.push_back(ReadNumber(number).value_or(0));
    // An unreadable number has become 0 by now; areas without width or height are dropped, as
    // ZoomFor could not fit them sensibly.
    if (corners.size() != 4 || corners[0] >= corners[2] || corners[1] >= corners[3]) return;
    if (!own && GuidedSession::Get().Status().viewing) own = Get<MapView>()->Seen();
    Show({{corners[0], corners[1]}, {corners[2], corners[3]}});
}

void MapWatcher::Show(const MapArea& part) const {
    MapView& view = *Get<MapView>();
    // The zoom comes first, because the limits of a sheet's centre depend on it.
    view.SetZoom(view.ZoomFor(part.Size()));
    view.SetCentre(part.Centre());
}

} // namespace lumora
