#include "app/WalkSkin.h"

#include "app/WalkMarks.h"
#include "engine/ui/Canvas.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/GuidedSession.h"
#include "skin/SkinGlobals.h"
#include "skin/pointers/SkinPointerCoordinator.h"
#include "ui/dialogs/DialogManager.h"
#include "ui/dialogs/ViewMessage.h"

namespace lumora {

namespace {

using SkinParts = std::vector<Ref<SkinElement>>;

/// The visible parts of the skin, without its hotspots.
SkinParts SeenOfSkin() {
    SkinParts seen = SkinGlobals::SkinElements();
    std::erase_if(seen, [](auto& element) {
        return element->parentHotspot || !element->GetObject().ActiveInScene() ||
               CanvasGroup::On(element->GetObject()).alpha < 0.5f;
    });
    return seen;
}

SkinParts NewlySeen(const SkinParts& before) {
    SkinParts seen = SeenOfSkin();
    std::erase_if(seen, [&](auto& element) { return std::ranges::find(before, element) != before.end(); });
    return seen;
}

/// Whether a click does more than follow a link.
bool ShowsMore(const SkinElement& element) {
    return element.xmlNode.find_child([](const pugi::xml_node& child) {
        return child.child_value("source") == std::string_view("click") &&
               !std::string_view(child.child_value("type")).starts_with("goto");
    });
}

/// What shows more when a hotspot is clicked: the hotspot itself, a part of its template, or an element that stands for
/// it. Null when nothing does.
SkinElement* PartThatShowsMore(SkinElement& hotspot) {
    // The hotspot itself is the first.
    for (SkinElement* part : hotspot.GetObject().GetAllBelow<SkinElement>())
        if (ShowsMore(*part)) return part;
    bool stoodFor = std::ranges::any_of(hotspot.proxyList, [](auto& proxy) { return proxy && ShowsMore(*proxy); });
    return stoodFor ? &hotspot : nullptr;
}

void Press(SkinElement& element) {
    GuidedSession::Unsent asVisitor; // who is told what a click could not show
    SkinPointerCoordinator::SyntheticClick(element, PointerId::Mouse, false);
}

/// Closes new parts of the skin: by a close button, the veil around them, or any other part that has this effect.
Routine PutAway(SkinParts before) {
    SkinParts parts = NewlySeen(before);
    for (size_t i = parts.size(); i-- > 0 && !NewlySeen(before).empty();) {
        if (!parts[i] || !parts[i]->GetObject().ActiveInScene() || !ShowsMore(*parts[i])) continue;
        Press(*parts[i]);
        co_await Seconds(0.6);
    }
}

} // namespace

std::vector<std::string> SkinHotspotsThatShowMore() {
    std::vector<std::string> ids;
    for (auto& [id, element] : SkinGlobals::PanoElementsDict) {
        if (!element || !element->hotspot || !element->GetObject().ActiveInScene()) continue;
        if (PartThatShowsMore(*element)) ids.push_back(id);
    }
    return ids;
}

Routine PressSkinHotspot(std::string hotspotId, std::function<Routine(bool)> onShown, double timeout) {
    Ref<SkinElement> hotspot = SkinGlobals::PanoElementsDict[hotspotId];
    if (!hotspot) co_return;
    TurnViewTo(Euler(-hotspot->hotspot->tilt, -hotspot->hotspot->pan, 0));
    co_await NextFrame();
    bool mediumShown = false;
    Subscription listening = EventManager::onMediaShown.Add([&](Object&, bool ok) { mediumShown |= ok; });
    SkinParts before = SeenOfSkin();
    if (SkinElement* part = hotspot ? PartThatShowsMore(*hotspot) : nullptr) Press(*part);
    // Skins show their parts with fades of their own.
    co_await Seconds(1);
    using enum SkinElementSubComponent::PictureState;
    auto anyIs = [&before](auto state) {
        return std::ranges::any_of(NewlySeen(before), [state](auto& element) {
            return element && element->elementComponent && element->elementComponent->GetPictureState() == state;
        });
    };
    co_await Until([&] { return !anyIs(Loading); }, timeout);
    bool popupShown = !NewlySeen(before).empty() && !anyIs(Failed);
    co_await onShown(mediumShown || popupShown);
    co_await PutAway(before);
    ViewMessage::Hide();
    do co_await NextFrame();
    while (DialogManager::GoBack());
}

} // namespace lumora
