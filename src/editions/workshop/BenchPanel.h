#pragma once

#include "ui/look/Look.h"

namespace lumora {

/// A button in a lower corner of the view, and the list that opens above it.
class BenchPanel : public Component {
public:
    enum class Corner { Left, Right };
    static BenchPanel& Create(std::string name, Corner corner);

    /// Sets the text of the button and of the list's heading.
    void SetWords(std::string_view words, const char* icon);
    /// Opens or closes the list. Opening it closes the other lists.
    void Open(bool on);
    bool IsOpen() const { return panel->Active(); }

    /// The rows of the list; they scroll if there are many.
    Ref<Rectangle> rows;
    /// Called when the button opens the list, to fill it.
    Event<> onOpened;

private:
    void Build(Corner corner);

    Look::ButtonParts button;
    Ref<Object> panel;
    Ref<Label> heading;
};

} // namespace lumora
