#pragma once

#include "engine/ui/Canvas.h"

namespace lumora {

/// Fades groups of the interface in and out. What fades out answers no more, and is hidden at the end. Without a group
/// nothing happens.
class CanvasGroupFader {
public:
    static void Show(CanvasGroup* group, float seconds, Ease ease = Ease::SineInOut);
    static void Hide(CanvasGroup* group, float seconds, Ease ease = Ease::SineInOut);
    static void HideImmediate(CanvasGroup* group);
    /// Also while it fades out.
    static bool IsShown(const CanvasGroup* group);

    /// How panels come and go: they grow a little as they fade in, and leave quickly.
    static void ShowPanel(Object& panel);
    static void HidePanel(Object& panel);
};

} // namespace lumora
