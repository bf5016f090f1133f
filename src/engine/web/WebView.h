#pragma once

#include "engine/pointers/Pointer.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/KeyRepeat.h"
#include "engine/web/WebPage.h"

namespace lumora {

/// A web page in a rectangle: pointers click and scroll it, and while it is selected the keys are its own. A hidden one
/// lives on, silent and without pictures. Its sound follows the mixer's volume and mute.
class WebView : public Component,
                public PointerHover,
                public PointerPress,
                public PointerDrag,
                public PointerScroll,
                public KeyListener {
public:
    static WebView& Create(std::string name, Rectangle& parent);
    void OnEnable() override { SendLooks(); }
    void Update() override;
    void OnDisable() override;

    /// With `html`, that is shown as if it had come from the address.
    void Load(const std::string& address, const std::string& html = {});
    WebPage& Page() const { return *page; }
    Picture& GetPicture() const { return *picture; }
    /// The document has come, and can be seen.
    Event<> onShown;

    /// In the page's own pixels; none: as many as the rectangle has units.
    std::optional<glm::vec2> resolution;
    glm::vec2 PageSize() const;
    bool transparent = false;
    float volume = 1;
    bool muted = false;
    /// For now, whatever `muted` says.
    bool silenced = false;

    /// Whose drags scroll the page; those of the others go to it, and select text or move sliders.
    enum class Scrollers { Nobody, AllButMouse, All };
    Scrollers dragScrolls = Scrollers::AllButMouse;
    /// Off: it is only looked at.
    void SetInteractive(bool on) { picture->pointerTarget = on; }
    /// To the right and down, where it was pointed at last.
    void Scroll(glm::vec2 pixels) { page->Scroll(lastPoint, pixels); }
    bool Hovered() const { return hovering > 0; }
    /// The pointer that has pressed it last.
    int LastPresser() const { return lastPresser; }
    /// It is selected, and one of its fields has the focus.
    bool Typing() const { return selected && fieldFocused; }
    Event<bool> onTyping;

    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerExit(PointerEvent&) override;
    void OnPointerMove(PointerEvent& event) override;
    void OnPointerDown(PointerEvent& event) override;
    void OnPointerUp(PointerEvent& event) override;
    void OnPotentialDrag(PointerEvent& event) override { event.useDragThreshold = !hold || hold->scrolls; }
    void OnDrag(PointerEvent& event) override;
    void OnPointerScroll(PointerEvent& event) override;
    void OnSelect() override { SetTyping(true, fieldFocused); }
    void OnDeselect() override { SetTyping(false, fieldFocused); }
    bool OnMove(glm::ivec2) override;
    bool KeepsTab() const override { return true; }

private:
    void SendLooks();
    float Density() const;
    void Show(const Image& image);
    std::optional<glm::vec2> PointOf(const PointerEvent& event) const;
    bool DragScrolls(int pointer, glm::vec2 start) const;
    void PressAt(glm::vec2 point);
    void SetTyping(bool isSelected, bool isFieldFocused);
    void SendKeys();
    void SendShortcuts();

    std::unique_ptr<WebPage> page;
    Ref<Picture> picture;
    bool arrived = false, selected = false, fieldFocused = false;
    int hovering = 0, lastPresser = PointerId::Mouse;
    /// The one pointer that holds it. Where its drag would scroll, the page hears of a press only when none has come.
    struct Hold {
        int pointer;
        glm::vec2 start, last;
        bool scrolls, dragged = false;
    };
    std::optional<Hold> hold;
    glm::vec2 lastPoint{0}, lastPressPoint{0};
    double lastPressTime = -1;
    int clicks = 0;
    KeyRepeat keys;
    Pending<std::string> copying;
};

} // namespace lumora
