// Actions that change the skin's own elements.
#include "skin/elements/ElementLookup.h"
#include "skin/elements/SkinCanvasHolder.h"
#include "skin/logic/ActionValues.h"
#include "skin/logic/GivenContent.h"
#include "skin/logic/SkinActions.h"
#include "skin/pointers/SkinPointerCoordinator.h"
#include "skin/reading/SkinCreator.h"
#include "ui/canvases/FollowWithInterval.h"

#include <fmt/format.h>

namespace lumora {

namespace {

/// Set: at once. Change: over the action's time. Toggle: the same, but back to the authored value when the property has
/// another.
enum class Way { Set, Change, Toggle };

/// An action on one of its targets.
struct Alteration {
    SkinElement &acting, &target;
    const std::string& value;
    Way way;
    Transition transition;

    /// The value that the target gets.
    template <class T> T Choose(T wanted, T now, T authored) const {
        return way == Way::Toggle && glm::distance(now, authored) > 1e-3f ? authored : wanted;
    }
    /// The two parts of the value. Empty, with a message for the author, when there are not two.
    std::vector<std::string> TwoParts() const {
        auto parts = SplitParts(value);
        if (parts.size() == 2) return parts;
        SkinCreator::ReportMistake(
            fmt::format("An action of \"{}\" needs two values, not \"{:.60}\"", acting.skin_id, value));
        return {};
    }
};

/// Right and down from where it was authored.
void AlterPosition(const Alteration& change) {
    auto parts = change.TwoParts();
    if (parts.empty()) return;
    const ElementPosition& place = change.target.position;
    glm::vec2 reference = change.target.ReferenceSize(), authored(place.default_x, place.default_y);
    glm::vec2 offset(change.acting.ParseCSSValue(parts[0], reference.x, 0),
                     -change.acting.ParseCSSValue(parts[1], reference.y, 0));
    glm::vec2 next = change.Choose(authored + offset, {place.x, place.y}, authored);
    change.target.SetPosition(next.x, next.y, change.transition);
}

void AlterScale(const Alteration& change) {
    auto parts = change.TwoParts();
    if (parts.empty()) return;
    const ElementAppearance& look = change.target.appearance;
    auto next = change.Choose<glm::vec2>({NumberOr(parts[0], look.scalex), NumberOr(parts[1], look.scaley)},
                                         {look.scalex, look.scaley}, {look.default_scalex, look.default_scaley});
    change.target.SetScale(next.x, next.y, change.transition);
}

void AlterAngle(const Alteration& change) {
    const ElementAppearance& look = change.target.appearance;
    float wanted = NumberOr(change.value, change.way == Way::Toggle ? 0 : look.default_angle);
    change.target.SetAngle(change.Choose(wanted, look.angle, look.default_angle), change.transition);
}

void AlterAlpha(const Alteration& change) {
    const ElementAppearance& look = change.target.appearance;
    float wanted = NumberOr(change.value, change.way == Way::Toggle ? 1 : look.default_alpha);
    change.target.SetAlpha(change.Choose(wanted, look.alpha, look.default_alpha), change.transition);
}

template <void (*alter)(const Alteration&), Way way> void Alter(SkinElement& element, const ElementAction& action) {
    for (auto& target : GetSkinElementsById(&element, action.actiontarget))
        if (target)
            alter({element, *target, action.actionvalue, way, way == Way::Set ? Transition() : action.transition});
}

void ShowTarget(SkinElement& element, const ElementAction& action) {
    Ref<SkinElement> target = GetSkinElementById(element, action.actiontarget);
    if (target) target->SetVisible(true);
    // In a headset the element moves before the viewer, even when it was visible already.
    if (target && !target->parentElement)
        if (auto* follower = target->GetObject().GetAbove<FollowWithInterval>()) follower->ForceVisible();
}

void HideTarget(SkinElement& element, const ElementAction& action) {
    if (action.actiontarget.starts_with('#')) return;
    if (auto* target = GetSkinElementById(element, action.actiontarget)) target->SetVisible(false);
}

void ToggleTarget(SkinElement& element, const ElementAction& action) {
    if (auto* target = GetSkinElementById(element, action.actiontarget))
        target->SetVisible(!target->appearance.visible);
}

void SetTargetValue(SkinElement& element, const ElementAction& action) {
    for (auto& target : GetSkinElementsById(&element, action.actiontarget))
        if (target) GivenContent::Give(*target, element, action);
}

void TriggerClick(SkinElement& element, const ElementAction& action) {
    if (auto* target = GetSkinElementById(element, action.actiontarget))
        SkinPointerCoordinator::SyntheticClick(*target, -1, true);
}

} // namespace

SkinActions::Table SkinActions::ElementActions() {
    return {{"setposition", Alter<AlterPosition, Way::Set>},
            {"changeposition", Alter<AlterPosition, Way::Change>},
            {"toggleposition", Alter<AlterPosition, Way::Toggle>},
            {"toogleposition", Alter<AlterPosition, Way::Toggle>},
            {"setscale", Alter<AlterScale, Way::Set>},
            {"changescale", Alter<AlterScale, Way::Change>},
            {"togglescale", Alter<AlterScale, Way::Toggle>},
            {"setrotation", Alter<AlterAngle, Way::Set>},
            {"changerotation", Alter<AlterAngle, Way::Change>},
            {"togglerotation", Alter<AlterAngle, Way::Toggle>},
            {"setalpha", Alter<AlterAlpha, Way::Set>},
            {"changealpha", Alter<AlterAlpha, Way::Change>},
            {"togglealpha", Alter<AlterAlpha, Way::Toggle>},
            {"show", ShowTarget},
            {"hide", HideTarget},
            {"togglevisible", ToggleTarget},
            {"tooglevisible", ToggleTarget},
            {"setvalue", SetTargetValue},
            {"settext", SetTargetValue},
            {"triggerclick", TriggerClick}};
}

} // namespace lumora
