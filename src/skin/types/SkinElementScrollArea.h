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

    /// It measures its children anew before the next picture.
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
    /// Grows the box by what is shown of these elements, in the units of the place where the children hang.
    void Measure(const SkinElement& parent, glm::vec2& low, glm::vec2& high) const;
    /// Returns the size of what is left for the children.
    glm::vec2 PlaceBars(glm::vec2 needed);

    /// Sideways, and up and down.
    std::array<Axis, 2> axes;
    Ref<ScrollView> view;
    std::vector<Ref<SkinElementCloner>> cloners;
    bool changed = true;
};

} // namespace lumora
