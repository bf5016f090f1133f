#pragma once

#include "engine/ui/Graphic.h"

#include <string>
#include <string_view>

namespace lumora {

/// A short text on a plate before the view that needs no answer and disappears by itself. Messages during the loading
/// of a node wait until the node is there.
class ViewMessage : public Component, public Singleton<ViewMessage> {
public:
    static void Build();
    void Awake() override;

    /// Messages that wait together are shown together, a line each, for the time of the last one.
    static void SetMessageAfterLoad(std::string_view message, float seconds);
    /// Shows the message now, together with those that wait.
    static void ShowMessageAfterLoad(std::string_view message, float seconds);
    /// Ends the one that is shown.
    static void Hide();
    /// The same, unless another one has come since.
    static void Hide(std::string_view message);

private:
    void ShowWaiting();

    std::string messageAfterLoad;
    float messageAfterLoadDuration = 0;
    Ref<Object> panel;
    Ref<Label> text;
    RoutineHandle leaving;
};

} // namespace lumora
