#pragma once

#include "engine/pointers/Pointer.h"
#include "engine/ui/Graphic.h"

#include <string>
#include <string_view>

namespace lumora {

/// Explains a button without a text: shows a plate above it when a pointer or the keys rest on it.
class ButtonTip : public Component, public PointerHover, public KeyListener {
public:
    void OnDisable() override;
    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerExit(PointerEvent& event) override;
    void OnSelect() override;
    void OnDeselect() override;
    /// Keys are for the button itself.
    bool TakesKeys() const override { return false; }

    void SetWords(std::string_view newWords);
    /// On: the plate stands below the button, as what lies above must stay readable.
    bool below = false;

private:
    void Wait();
    void Show();
    void Place();
    void Hide();

    std::string words;
    Ref<Object> plate;
    RoutineHandle waiting;
};

} // namespace lumora
