#pragma once

#include "engine/ui/Graphic.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/Selectable.h"

#include <string_view>

namespace lumora {

/// Text in a layout that is as high as it needs, up to this many lines. A longer text scrolls: with the wheel, a
/// finger, its bar, and with the arrow keys while it is selected.
class ScrollingText : public Selectable, public LayoutSource {
public:
    static ScrollingText& Create(std::string name, Rectangle& parent, const TextStyle& style, int mostLines);

    bool TakesKeys() const override;
    bool OnMove(glm::ivec2 direction) override;
    LayoutSize Measure(int axis) const override;

    /// `words` is plain text or a term of LanguageTools. The text starts at its first line again, or stays where
    /// it is scrolled.
    void SetText(std::string_view words, bool fromStart = true);
    Label& GetLabel() const { return *label; }

private:
    float mostHeight = 0;
    Ref<Label> label;
    Ref<ScrollView> view;
};

} // namespace lumora
