#pragma once

#include "engine/pointers/Pointer.h"
#include "engine/ui/Rectangle.h"

#include <optional>
#include <vector>

namespace lumora {

class ScrollBar;

/// Shows a part of a larger content and moves it by drag, wheel, keys and bars.
class ScrollView : public Component, public PointerDrag, public PointerScroll {
public:
    void Update() override;
    void OnDisable() override;
    void OnPotentialDrag(PointerEvent& event) override;
    void OnBeginDrag(PointerEvent& event) override;
    void OnDrag(PointerEvent& event) override;
    void OnEndDrag(PointerEvent& event) override;
    void OnPointerScroll(PointerEvent& event) override;

    /// The content lies in the view's own rectangle, which clips it.
    void SetContent(Rectangle& newContent);
    Rectangle* Content() const { return content.Get(); }
    /// Adds a bar, which is hidden while everything fits.
    void AddBar(ScrollBar& bar);

    /// The place of the content, from 0 to 1 in both directions; 1 is the top.
    glm::vec2 Normalised() const;
    /// The value is kept within 0 and 1; a value that is no number is refused.
    void SetNormalised(glm::vec2 value, bool tell = true);
    /// Scrolls just so far that this part of the content is seen.
    void Reveal(const Rectangle& item);
    /// How much of the content is out of sight.
    glm::vec2 HiddenSize() const;

    /// The directions in which a user may move the content.
    bool horizontal = false, vertical = true;
    /// Units for each notch of the wheel.
    float wheelStep = 78;
    Event<glm::vec2> onScrolled;

private:
    /// The content's lower left corner, from the view's.
    glm::vec2 Corner() const;
    bool MoveBy(glm::vec2 way);
    glm::vec2 Allowed(glm::vec2 way) const;
    void Glide();
    void RevealSelected();
    void ShowBars();

    Ref<Rectangle> content;
    std::vector<Ref<ScrollBar>> bars;
    Ref<Object> lastSelected;
    /// The pointer that drags the content. A second finger does not.
    std::optional<int> dragger;
    /// Where that pointer was last, and how fast it moves the content, in units.
    glm::vec2 last{0}, moved{0}, speed{0};
};

} // namespace lumora
