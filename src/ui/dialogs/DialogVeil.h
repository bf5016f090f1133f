#pragma once

#include "ui/dialogs/DialogPanel.h"

namespace lumora {

/// Darkens the panels behind an open question or menu, whose words and buttons would run into its own. Before a plain
/// picture it stays away.
class DialogVeil : public Component {
public:
    /// Call this once for a canvas with panels.
    static void AddTo(Rectangle& canvas);
    void Update() override;

private:
    bool LiesOverPanels(const DialogPanel& panel) const;

    Ref<CanvasGroup> veil;
    Ref<DialogPanel> shown, before;
};

} // namespace lumora
