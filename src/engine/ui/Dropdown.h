#pragma once

#include "engine/ui/Toggle.h"

namespace lumora {

/// Shows the chosen one of several texts, and all of them in a list while it is open.
class Dropdown : public Selectable, public PointerClick {
public:
    void Update() override;
    void OnDisable() override;
    void OnPointerClick(PointerEvent& event) override;
    void OnSubmit() override;

    /// The label of the chosen text; the list that is hidden while closed; and a function that builds one row in it.
    void SetParts(Label& newLabel, Rectangle& newList,
                  std::function<Toggle&(Object& list, const std::string& text)> newMakeRow);
    void SetOptions(std::vector<std::string> newOptions);

    /// The number of the chosen text; -1: none. A number without an option is refused.
    void SetIndex(int option, bool tell = true);
    Event<int> onChanged;

    void Open();
    void Close();
    bool IsOpen() const { return open; }

private:
    void ShowText();
    void Pick(int option);
    std::vector<std::string> options;
    int index = -1;
    bool open = false;
    Ref<Label> label;
    Ref<Rectangle> list;
    std::function<Toggle&(Object&, const std::string&)> makeRow;
    Subscription pressElsewhere;
};

} // namespace lumora
