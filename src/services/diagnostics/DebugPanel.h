#pragma once

#include "ui/look/Look.h"

#include <string>
#include <vector>

namespace lumora {

/// For who makes tours: the elements of the shown place that scripts can name, and the mistakes that the player has
/// found in the tour. It is there while the preference "bShowDebugTools" is on.
class DebugPanel : public Component, public Singleton<DebugPanel> {
public:
    /// Nothing in an edition for headsets alone.
    static void Build();
    void Awake() override;
    void Update() override;

    void AddError(const std::string& text);
    /// Those of the place; what is wrong with the tour itself stays until another one begins.
    void ResetErrors(bool alsoOfTour);
    void ToggleItemList() { Open(open == List::Items ? List::None : List::Items); }
    void ToggleErrorPanel() { Open(open == List::Errors ? List::None : List::Errors); }
    /// What scripts have hidden is seen again.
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
    void ShowNewest();

    Ref<Rectangle> panel, room, rows;
    Ref<ScrollView> view;
    Ref<VRButton> itemListButton, showAllItemsButton, showErrorsButton, reloadCurrentNodeButton;
    Ref<Object> errorIndicator;
    List open = List::None;
    bool elementsChanged = false;
    std::vector<Error> errors;
};

} // namespace lumora
