#pragma once

#include "engine/ui/Canvas.h"

namespace lumora {

/// Fades groups of the interface in and out. A group that fades out no longer answers, and is hidden at the end.
/// Without a group nothing happens.
class CanvasGroupFader {
public:
    static void Show(CanvasGroup* group, float seconds, Ease ease = Ease::SineInOut);
    static void Hide(CanvasGroup* group, float seconds, Ease ease = Ease::SineInOut);
    static void HideImmediate(CanvasGroup* group);
    /// Also true while the group fades out.
    static bool IsShown(const CanvasGroup* group);

    /// Shows and hides panels in the usual way: they grow a little as they fade in, and disappear quickly.
    static void ShowPanel(Object& panel);
    static void HidePanel(Object& panel);
};

} // namespace lumora
