/*
 * Finds the rectangles that cover the whole view and, in each frame, lets the last one showing act
 * as the fader. LateUpdate chooses it, blocks or frees the other canvases, and rebuilds the eye
 * views only when the fader or the headset mode changes. The order found while blocking then
 * places those views under the pop-ups. Once no fader is left, one more pass undoes all this.
 */
#include "skin/pointers/FaderOverlay.h"

#include "engine/base/Texts.h"
#include "engine/ui/BlurredBackdrop.h"
#include "foundation/edition/LumoraConfig.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinCanvasHolder.h"
#include "skin/elements/SkinElement.h"
#include "skin/pointers/FaderView.h"
#include "xr/devices/XRManager.h"

#include <climits>

namespace lumora {

namespace {

bool CoversFullViewport(const SkinElement& fader) {
    // Only percentages count: "100%" passes, while "50%" and any size in pixels fail.
    auto whole = [](std::string_view css) {
        return css.ends_with('%') && ReadNumber(css.substr(0, css.size() - 1)).value_or(0) >= 100;
    };
    // A full size is relative to the parent, so each ancestor must be full too.
    for (const SkinElement* element = &fader; element; element = element->parentElement.Get())
        if (!whole(element->position.default_widthcss) || !whole(element->position.default_heightcss)) return false;
    return true;
}

/// The index of the element's root in the skin's file. Elements that are not in the file come last.
int GetXmlDefinitionIndex(const SkinElement& element) {
    if (element.parentElement) return GetXmlDefinitionIndex(*element.parentElement);
    auto found = SkinGlobals::xmlDefinitionOrder.find(element.skin_id);
    return found == SkinGlobals::xmlDefinitionOrder.end() ? INT_MAX : found->second;
}

} // namespace

void FaderOverlay::DetectFaderElements() {
    auto faders = SkinGlobals::SkinElements();
    std::erase_if(faders,
                  [](auto& element) { return element->skin_type != "rectangle" || !CoversFullViewport(*element); });
    if (faders.empty()) return;
    auto& overlay = Object::Create("FaderOverlay", SkinGlobals::Build().GetObject()).Add<FaderOverlay>();
    overlay.allFaderElements = std::move(faders);
    // The overlay goes with the skin whose elements it lists.
    SkinGlobals::onReset.Add(overlay, [&overlay] { overlay.GetObject().Destroy(); });
}

// Of the faders now active, the one latest in the file wins: of indices 3 and 7, it is 7. If the
// edition does not want the overlay, only a fader with a backdrop or a visible background counts,
// and only in a headset.
SkinElement* FaderOverlay::ChooseFader() const {
    SkinElement* chosen = nullptr;
    bool wanted = LumoraConfig::Get().enableFaderOverlay;
    auto isSeenInSpace = [](const SkinElement& fader) {
        return XRManager::vrActive && (fader.backdrop || fader.ShownBackground().a > 0);
    };
    for (auto& fader : allFaderElements)
        if (fader && fader->GetObject().ActiveInScene() && (wanted || isSeenInSpace(*fader)) &&
            (!chosen || GetXmlDefinitionIndex(*fader) > GetXmlDefinitionIndex(*chosen)))
            chosen = fader.Get();
    return chosen;
}

void FaderOverlay::LateUpdate() {
    SkinElement* fader = ChooseFader();
    // While isActive is still set, a missing fader goes on below, so that canvases are unblocked
    // and views removed.
    if (!fader && !isActive) return;
    isActive = fader != nullptr;
    // This is repeated in each frame, since hotspots come and go.
    int lowestOrder = BlockCanvases(fader);
    if (activeFader != fader || vrActive != XRManager::vrActive || !fader) {
        // ShowOwnGround works on activeFader, so the former fader must get its ground back before
        // the new one is stored.
        ShowOwnGround(true);
        GetObject().DestroyChildren();
        activeFader = fader;
        vrActive = XRManager::vrActive;
        if (!fader) return;
        ShowOwnGround(!vrActive);
        const CameraRig& rig = XRManager::The().rig;
        if (vrActive)
            for (auto& eye : {rig.left, rig.right}) FaderView::Create(*fader, *eye, GetObject());
    }
    // With pop-ups at orders 12 and 15 the views get 11. On a screen there are no views to place.
    for (Object* view : GetObject().Children()) view->Get<FaderView>()->Show(lowestOrder - 1);
}

// Without a fader this unblocks every canvas. A permeable fader blocks none.
int FaderOverlay::BlockCanvases(const SkinElement* fader) {
    int lowestOrder = INT_MAX;
    for (auto& holders : {SkinGlobals::WorldCanvasHolder, SkinGlobals::HotspotHolder})
        for (Object* object : holders->Children()) {
            auto* holder = object->Get<SkinCanvasHolder>();
            if (!holder || !holder->rootElement) continue;
            // The fader's own canvas counts as a pop-up, so it is not blocked and its order is
            // included in the lowest.
            bool popup = fader && (fader->rootCanvasHolder == holder ||
                                   GetXmlDefinitionIndex(*holder->rootElement) > GetXmlDefinitionIndex(*fader));
            // Where the fader blurs, they are still seen through it.
            bool blocked = fader && !popup && !fader->advanced.permeable;
            blocked ? holder->BlockForFader(fader->advanced.css_vr_styles.backdropBlur > 0) : holder->UnblockForFader();
            // Canvases of hotspots may stay visible as pop-ups, but they do not lower the order.
            if (popup && holders != SkinGlobals::HotspotHolder)
                lowestOrder = std::min(lowestOrder, holder->GetCanvas().order);
        }
    return lowestOrder;
}

void FaderOverlay::ShowOwnGround(bool shown) {
    if (!activeFader) return;
    if (activeFader->backdrop) activeFader->backdrop->SetEnabled(shown);
    if (Object* background = activeFader->scaleTransform->GetObject().Child("Background")) background->SetActive(shown);
}

} // namespace lumora
