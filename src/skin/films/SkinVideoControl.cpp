#include "skin/films/SkinVideoControl.h"

#include "engine/pointers/Pointers.h"
#include "media/films/FilmBar.h"
#include "media/films/MediaControlPanel.h"
#include "skin/elements/SkinElement.h"
#include "skin/films/SkinElementVideo.h"
#include "skin/logic/SkinElementActions.h"
#include "skin/pointers/SkinPointerCatcher.h"
#include "ui/widgets/HoverRelays.h"

namespace lumora {

SkinVideoControl& SkinVideoControl::Build(SkinElementVideo& owner, int videoControls) {
    Rectangle& area = owner.Element().AddGraphic("Controls").Fill();
    Look::AddPlate(area, 0, Look::none).pointerTarget = !owner.Element().advanced.permeable;
    auto& control = area.GetObject().Add<SkinVideoControl>();
    control.skinVideo = owner;
    control.followsPointer = videoControls == 1;
    if (videoControls != 0) control.BuildBar();
    return control;
}

void SkinVideoControl::BuildBar() {
    bar = FilmBar::Build(Rectangle::Create("Holder", GetObject()), false);
    bar->twoDigits = true;
    bar->GetObject().SetActive(false);
    bar->onPlayPause.Add(*this, [this] { skinVideo->PlayOrPause(); });
    bar->onMuteUnmute.Add(*this, [this] { skinVideo->ToggleMute(); });
    bar->Line().onHeld.Add(*this, [this](bool held) {
        if (skinVideo) skinVideo->Freeze(held);
    });
    bar->Line().onSeek.Add(*this, [this](float fraction, bool exact) {
        skinVideo->SeekTo(fraction * skinVideo->Time()->duration, exact);
    });
    auto& responder = GetObject().Add<ScreenResponder>();
    responder.clickOnFocus = true;
    responder.screenOver.Add(*this, [this] { hovered = true; });
    responder.screenOut.Add(*this, [this] { hovered = false; });
    auto& leaving = GetObject().Add<AutoHideCanvas>();
    leaving.delayBeforeAction = MediaControlPanel::usualStay;
    leaving.onInactivity.Add(*this, [this] { tapped = false; });
}

void SkinVideoControl::Fit(glm::vec2 size) {
    constexpr float narrowest = 420, margin = 12, largestScale = 0.75f;
    if (!bar) return;
    float scale = std::clamp(size.x / (narrowest + 2 * margin), 0.1f, largestScale);
    Object& holder = *bar->GetObject().Parent();
    holder.Get<Rectangle>()->Pin({0.5f, 0}, {0, margin * scale}, {size.x / scale - 2 * margin, FilmBar::height});
    holder.SetLocalScale(scale);
}

void SkinVideoControl::Update() {
    IVideoBackend* backend = bar ? skinVideo->Backend() : nullptr;
    if (!backend) return;
    const Object* selected = Pointers::Get().Selected();
    bool hasKeys = selected && selected->IsBelow(bar->GetObject());
    bool shown = !followsPointer || hovered || tapped || hasKeys || bar->Line().IsHeld();
    bar->GetObject().SetActive(shown);
    if (shown) bar->Show(backend->Time(), backend->BufferedUntil(), backend->IsMuted());
}

void SkinVideoControl::OnDisable() { hovered = tapped = false; }

void SkinVideoControl::OnPointerClick(PointerEvent& event) {
    tapped = event.pointer >= 0 && event.pointer < PointerId::FirstRay;
    bool onBar = event.hit.object.Get() != &GetObject();
    if (onBar || event.button != MouseButton::Left) return;
    // An action that the author has bound to a click replaces ours, which might undo it.
    SkinElement& element = skinVideo->Element();
    if (element.elementActions && element.elementActions->HasActions("click"))
        element.Get<SkinPointerCatcher>()->OnPointerClick(event);
    else if (!event.second)
        skinVideo->PlayOrPause();
}

} // namespace lumora
