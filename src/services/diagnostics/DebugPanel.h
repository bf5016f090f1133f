#pragma once

#include "ui/look/Look.h"

#include <string>
#include <vector>

namespace lumora {

/// For authors of tours: lists the elements of the present place that scripts can name, and the mistakes that the
/// player has found in the tour. Shows while the preference `showDebugTools` is on.
class DebugPanel : public Component, public Singleton<DebugPanel> {
public:
    /// Does nothing in an edition for headsets alone.
    static void Build();
    void Awake() override;
    void Update() override;

    void AddError(const std::string& text);
    /// Clears the mistakes of the place. Those of the tour itself stay until another tour begins.
    void ResetErrors(bool alsoOfTour);
    void ToggleItemList() { Open(open == List::Items ? List::None : List::Items); }
    void ToggleErrorPanel() { Open(open == List::Errors ? List::None : List::Errors); }
    /// Shows elements again that scripts have hidden.
    static void ShowAllItems();

private:
    enum class List { None, Items, Errors };
    struct Error {
        std::string node, text;
    };
    void BuildTools(Rectangle& parent);
    void BuildList(Rectangle& parent);
    void UpdateDebugTools();
    void Open(List list);
    void Fill();
    void AddErrorRow(const Error& error);
    /// Makes the list as high as its rows, up to a limit.
    void FitRoom();
    void ShowNewest();

    Ref<Rectangle> room, rows;
    Ref<ScrollView> view;
    Ref<VRButton> itemListButton, showAllItemsButton, showErrorsButton, reloadCurrentNodeButton;
    Ref<Object> errorIndicator;
    List open = List::None;
    float rowsHeight = 0;
    bool elementsChanged = false;
    std::vector<Error> errors;
};

} // namespace lumora
