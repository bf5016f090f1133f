/*
 * Shows and hides canvas groups by fading their opacity, and switches their input and their object
 * in step with it. Showing activates the object before the fade; hiding stops input first and
 * deactivates the object when the fade is done.
 */
#include "ui/canvases/CanvasGroupFader.h"

namespace lumora {

void CanvasGroupFader::Show(CanvasGroup* group, float seconds, Ease ease) {
    if (!group) return;
    group->GetObject().SetActive(true);
    group->interactable = group->blocksRays = true;
    group->FadeTo(1, seconds, {}, ease);
}

void CanvasGroupFader::Hide(CanvasGroup* group, float seconds, Ease ease) {
    if (!group) return;
    group->interactable = group->blocksRays = false;
    // Nobody sees a group that is inactive in the scene, so no time is spent on its fade.
    if (!group->GetObject().ActiveInScene()) seconds = 0;
    group->FadeTo(
        0, seconds, [group] { group->GetObject().SetActive(false); }, ease);
}

void CanvasGroupFader::HideImmediate(CanvasGroup* group) { Hide(group, 0); }

bool CanvasGroupFader::IsShown(const CanvasGroup* group) { return group && group->GetObject().Active(); }

void CanvasGroupFader::ShowPanel(Object& panel) {
    constexpr float seconds = 0.2f, firstSize = 0.96f;
    auto& group = panel.GetOrAdd<CanvasGroup>();
    // A panel that is still fading out is active, so it skips this and grows back from its present
    // opacity and size.
    if (!panel.Active()) {
        group.alpha = 0;
        panel.SetLocalScale(firstSize);
    }
    Show(&group, seconds, Ease::QuadOut);
    Tween::Scale(panel, glm::vec3(1), {.seconds = seconds, .ease = Ease::QuadOut});
}

void CanvasGroupFader::HidePanel(Object& panel) {
    constexpr float seconds = 0.12f;
    Hide(&panel.GetOrAdd<CanvasGroup>(), seconds, Ease::QuadIn);
}

} // namespace lumora
