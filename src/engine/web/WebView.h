#pragma once

#include "engine/pointers/Pointer.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/KeyRepeat.h"
#include "engine/web/WebPage.h"

#include <functional>

namespace lumora {

/// A web page in a rectangle: pointers click and scroll it, and while it is selected the keys go to it. A hidden page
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

    /// With `html`, that text is shown as if it had come from the address.
    void Load(const Address& address, const std::string& html = {});
    WebPage& Page() const { return *page; }
    Picture& GetPicture() const { return *picture; }
    /// Raised when the document has come and can be seen.
    Event<> onShown;

    /// The page's size in its own pixels; none: as many as the rectangle has units.
    std::optional<glm::vec2> resolution;
    glm::vec2 PageSize() const;
    bool transparent = false;
    float volume = 1;
    bool muted = false;
    /// Silent for now, whatever `muted` says.
    bool silenced = false;

    /// The pointers whose drags scroll the page. The drags of other pointers go to the page, where they select text or
    /// move sliders.
    enum class Scrollers { Nobody, AllButMouse, All };
    Scrollers dragScrolls = Scrollers::AllButMouse;
    /// Off: pointers do not reach the page.
    void SetInteractive(bool on) { picture->pointerTarget = on; }
    /// While this says so, the page can be scrolled, and nothing in it is pressed or typed.
    std::function<bool()> isOnlyRead = [] { return false; };
    /// Scrolls by this many pixels to the right and down, at the place that was pointed at last.
    void Scroll(glm::vec2 pixels) { page->Scroll(lastPoint, pixels); }
    bool Hovered() const { return hovering > 0; }
    /// The pointer that has last pressed the page.
    int LastPresser() const { return lastPresser; }
    /// Whether the view is selected and one of the page's fields has the focus.
    bool Typing() const { return selected && fieldFocused; }
    /// Whether Escape ends something within the page.
    bool TakesEscape() const { return Typing() || (selected && page->listIsOpen); }
    Event<bool> onTyping;

    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerExit(PointerEvent&) override;
    void OnPointerMove(PointerEvent& event) override;
    void OnPointerDown(PointerEvent& event) override;
    void OnPointerUp(PointerEvent& event) override;
    void OnPotentialDrag(PointerEvent& event) override { event.useDragThreshold = !hold || hold->scrolls; }
    void OnDrag(PointerEvent& event) override;
    void OnPointerScroll(PointerEvent& event) override;
    void OnSelect() override;
    void OnDeselect() override { SetTyping(false, fieldFocused); }
    bool OnMove(glm::ivec2) override;
    bool KeepsTab() const override { return true; }

private:
    void SendLooks();
    /// How many pixels of the screen show one of the page's.
    float PixelsShown() const;
    float Density() const;
    void Show(const Image& image);
    std::optional<glm::vec2> PointOf(const PointerEvent& event) const;
    bool DragScrolls(int pointer, glm::vec2 start) const;
    void PointAt(glm::vec2 point);
    void PressAt(glm::vec2 point);
    void SetTyping(bool isSelected, bool isFieldFocused);
    void SendKeys();
    void SendShortcuts();

    std::unique_ptr<WebPage> page;
    Ref<Picture> picture;
    bool arrived = false, selected = false, fieldFocused = false;
    /// The frame in which the view was selected.
    long selectedIn = 0;
    int hovering = 0, lastPresser = PointerId::Mouse;
    /// The pointer that holds the page. Where its drag would scroll, the page is told of the press only once it has
    /// ended without a drag.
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
