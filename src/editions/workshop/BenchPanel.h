#pragma once

#include "ui/look/Look.h"

namespace lumora {

/// A button in a lower corner of the view, and the list that it opens above itself.
class BenchPanel : public Component {
public:
    enum class Corner { Left, Right };
    static BenchPanel& Create(std::string name, Corner corner);

    /// On the button, and as the list's heading.
    void SetWords(std::string_view words, const char* icon);
    /// One at a time: the other lists close.
    void Open(bool on);
    bool IsOpen() const { return panel->Active(); }

    /// Scrolls when they are many.
    Ref<Rectangle> rows;
    /// The button was pressed: what shall the list hold?
    Event<> onOpened;

private:
    void Build(Corner corner);

    Look::ButtonParts button;
    Ref<Object> panel;
    Ref<Label> heading;
};

} // namespace lumora
