#include "skin/films/SkinElementSeekbar.h"

#include "engine/base/Texts.h"
#include "engine/scene/MethodTable.h"
#include "engine/ui/PointerPlace.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/values/ColourText.h"
#include "scripts/VRScript.h"
#include "skin/elements/ElementLookup.h"
#include "skin/elements/SkinElement.h"
#include "skin/logic/SkinElementActions.h"
#include "state/skin/SkinEvents.h"
#include "state/skin/SkinLoadState.h"
#include "ui/look/Look.h"

namespace lumora {

static const bool seekTimeAdded =
    MethodTable::AddRepeatable<SkinElementSeekbar>("SeekTime", [](SkinElementSeekbar& bar, std::string_view text) {
        bar.SeekTime(float(std::clamp(ReadNumber(text).value_or(0), 0.0, 1.0)), true);
    });

void SkinElementSeekbar::InitElement() {
    SkinElement& element = Element();
    const ElementProperties& properties = element.elementDict;
    auto colourOf = [&](const char* key) {
        const std::string& text = properties.GetDictString(key);
        return text.empty() ? Colour(0, 0, 0, 1) : GetColorFromString(text);
    };
    track = element.AddGraphic("Track").Fill();
    Look::AddPlate(*track, 0, Look::none).pointerTarget = !element.advanced.permeable;
    Rectangle& mask = Rectangle::Create("Mask", *track).Fill();
    mask.GetObject().Add<Clip>().radius =
        float(std::max(element.rectangle.borderradius - element.rectangle.borderwidth, 0));
    playbackProgressbar = Rectangle::Create("Played", mask);
    Look::AddPlate(*playbackProgressbar, 0, colourOf("playbackprogresscolor")).pointerTarget = false;
    if (properties.GetSwitch("playheadenabled")) {
        playbackHead = Rectangle::Create("Head", *track);
        Look::AddPlate(*playbackHead, 0, colourOf("playheadcolor")).pointerTarget = !element.advanced.permeable;
    }
    // The linked element may be made anew for each node.
    SkinEvents::RegisterElementEvent(*this, "nodechanged", "generic", [this] { linked = false; });
    Draw();
}

void SkinElementSeekbar::UpdateSize(float, float) {
    if (track) Draw();
}

bool SkinElementSeekbar::SetValue(const std::string& mediaId, const std::string& kind) {
    if (kind.empty() || kind == "0") SetMediaForSeekbar(mediaId);
    return true;
}

void SkinElementSeekbar::SetMediaForSeekbar(std::string id) {
    EndDrag();
    mediaElement = id.empty() ? Element().elementDict.GetDictString("mediaelement") : std::move(id);
    targetControl = nullptr;
    linked = true;
    if (!mediaElement.empty()) {
        auto inSkin = VRScript::GetElementsBySkinId(mediaElement, false);
        std::vector<Ref<ElementControl>> found;
        for (ElementControl* media : inSkin.empty() ? VRScript::GetElements(mediaElement, nullptr, false) : inSkin)
            found.emplace_back(media);
        KeepNearest(Element(), found);
        if (!found.empty()) targetControl = found.front();
    }
    if (track) Draw();
}

void SkinElementSeekbar::Update() {
    if (!track || !SkinLoadState::skinParsed) return;
    if (!linked) SetMediaForSeekbar(mediaElement);
    if (!std::exchange(initialized, true)) Run("deactivate");

    MediaTime time = targetControl ? targetControl->Media() : MediaTime();
    float fraction = dragFraction.value_or(time.duration > 0 ? std::clamp(time.current / time.duration, 0.0, 1.0) : 0);
    if (std::exchange(playbackFraction, fraction) != fraction) Draw();
    if (std::exchange(isPlaying, time.playing) != time.playing) Run(isPlaying ? "activate" : "deactivate");
}

void SkinElementSeekbar::Run(std::string_view source) {
    if (auto& actions = Element().elementActions) actions->HandleActions(source);
}

void SkinElementSeekbar::Draw() {
    const SkinElement& element = Element();
    glm::vec2 size = track->Size();
    // The head stays clear of the bar's round ends.
    float headOffset = playbackHead ? std::min(float(element.rectangle.borderradius), size.x / 2) : 0;
    float x = targetControl ? headOffset + playbackFraction * (size.x - 2 * headOffset) : 0;
    playbackProgressbar->Pin({0, 0.5f}, {0, 0}, {x, size.y});
    if (!playbackHead) return;
    float given = element.elementDict.GetDictFloat("playheadsize"),
          diameter = given >= 1 ? given : element.position.height;
    playbackHead->GetObject().SetActive(bool(targetControl));
    playbackHead->Pin({0, 0.5f}, {x - diameter / 2, 0}, glm::vec2(diameter));
    playbackHead->Get<Plate>()->SetRadius(diameter / 2);
}

void SkinElementSeekbar::OnPointerClick(PointerEvent& event) {
    if (auto fraction = FractionIn(*track, event); fraction && targetControl) SeekAndTell(fraction->x, true);
}

void SkinElementSeekbar::OnBeginDrag(PointerEvent& event) {
    if (!targetControl) return;
    targetControl->FreezePlayback();
    dragFraction = playbackFraction;
    OnDrag(event);
}

void SkinElementSeekbar::OnDrag(PointerEvent& event) {
    auto fraction = FractionIn(*track, event);
    if (fraction && dragFraction && std::exchange(*dragFraction, fraction->x) != fraction->x)
        SeekAndTell(fraction->x, false);
}

void SkinElementSeekbar::OnEndDrag(PointerEvent&) {
    if (dragFraction) SeekAndTell(*dragFraction, true);
    EndDrag();
}

void SkinElementSeekbar::EndDrag() {
    if (std::exchange(dragFraction, {}) && targetControl) targetControl->UnfreezePlayback();
}

void SkinElementSeekbar::SeekTime(float fraction, bool precise) {
    if (!targetControl) return;
    if (double time = fraction * targetControl->Media().duration; std::isfinite(time))
        targetControl->SeekTo(time, precise);
}

void SkinElementSeekbar::SeekAndTell(float fraction, bool precise) {
    SeekTime(fraction, precise);
    GuidedSession::Get().SendClick("SliderClicked", GetObject(), Type().name, "SeekTime", WriteNumber(fraction));
}

} // namespace lumora
