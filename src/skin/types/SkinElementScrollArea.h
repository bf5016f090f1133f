#pragma once

#include "engine/ui/ScrollView.h"
#include "skin/elements/SkinElementSubComponent.h"

#include <array>
#include <string>
#include <vector>

namespace lumora {

class SkinElementCloner;

/// Shows a part of its children, which are moved by drag, wheel, bars and gaze.
class SkinElementScrollArea : public SkinElementSubComponent {
public:
    void InitElement() override;
    void UpdateSize(float, float) override { ContentChanged(); }
    void LateUpdate() override;

    /// Has the children measured again before the next picture.
    void ContentChanged() { changed = true; }
    ScrollView& View() const { return *view; }

private:
    enum class BarMode { None, Auto, Always };
    struct Axis {
        BarMode mode = BarMode::None;
        /// The inner length, as a style sheet's; empty: as far as the children reach.
        std::string inner;
        Ref<Rectangle> track;
    };

    void ReadAxis(int axis);
    void AddBar(int axis, Rectangle& frame);
    void UpdateContentSize();
    /// Enlarges the box by the visible parts of these elements, in the units of the children's parent.
    void Measure(const SkinElement& parent, glm::vec2& low, glm::vec2& high) const;
    /// Returns the size that is left for the children.
    glm::vec2 PlaceBars(glm::vec2 needed);

    /// Sideways, and up and down.
    std::array<Axis, 2> axes;
    Ref<ScrollView> view;
    std::vector<Ref<SkinElementCloner>> cloners;
    bool changed = true;
};

} // namespace lumora
