#include "ui/widgets/MenuButtons.h"

#include "engine/scene/MethodTable.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/StorageManager.h"
#include "state/tour/TourLists.h"

namespace lumora {

static const bool menuButtonsRepeatable =
    MethodTable::AddRepeatable<MenuButtonVR>("OnClicked",
                                             [](MenuButtonVR& button, std::string_view) { button.OnClicked(); }) &&
    MethodTable::AddRepeatable<PageButton>("OnClicked",
                                           [](PageButton& button, std::string_view) { button.OnClicked(); });

static VRButton& AddMenuButton(std::string name, Rectangle& parent, std::string_view words) {
    auto parts = Look::AddButton(std::move(name), parent, words, nullptr, Look::ButtonKind::Quiet,
                                 VRButton::VRButtonTypes::GalleryMenu);
    const ColorSettings& colours = Customization::Get().colorSettings;
    const Colour &rest = colours.uiMenuTextColor, &lit = colours.uiMenuTextColorHighlight;
    parts.button->AddColours(*parts.label, {rest, lit, lit, rest, colours.uiMenuTextColorInactive});
    return *parts.button;
}

template <class T> static T& AddBeside(VRButton& button) {
    T& added = button.GetObject().Add<T>();
    button.onClick.Add(added, [&added] { added.OnClicked(); });
    return added;
}

static void ShowChosen(VRButton& button, bool chosen) {
    if (button.Chosen() == chosen) return;
    button.SetChosen(chosen);
    button.buttonText->SetWeight(chosen ? FontWeight::Bold : FontWeight::Medium);
}

MenuButtonVR& MenuButtonVR::Create(Rectangle& parent, std::string menuItem, std::string_view words) {
    MenuButtonVR& button = AddTo(AddMenuButton(menuItem, parent, words), menuItem);
    button.inList = true;
    return button;
}

MenuButtonVR& MenuButtonVR::AddTo(VRButton& button, std::string menuItem) {
    auto& added = AddBeside<MenuButtonVR>(button);
    added.menuItem = std::move(menuItem);
    return added;
}

void MenuButtonVR::Start() {
    for (auto* each : {&preferences.hideMenuButtons, &preferences.showFavOnly})
        each->onChange.Add(*this, [this](Scope) { UpdateButton(); });
    UpdateButton();
}

void MenuButtonVR::UpdateButton() {
    const AppSettings& settings = Customization::Get().appSettings;
    bool leftOut = preferences.showFavOnly.Get() && menuItem != "Favorites";
    GetObject().SetActive(!settings.storageOnly && !settings.demoMode && !leftOut &&
                          !preferences.hideMenuButtons.Get());
}

void MenuButtonVR::Update() {
    VRButton& button = *Get<VRButton>();
    bool noStorage = menuItem == "Storage" && !StorageManager::internalFound && !StorageManager::externalFound;
    button.SetInteractable(!noStorage && (!available || available()));
    bool chosen = TourLists::currentMenu == menuItem;
    if (!inList) return button.SetChosen(chosen);
    ShowChosen(button, chosen);
    KeepWidth();
}

/// Leaves room for the bold letters of the chosen section, so that the names of the others stay in place.
void MenuButtonVR::KeepWidth() {
    Label& label = *Get<VRButton>()->buttonText;
    if (measured == label.Text() + label.Style().font) return;
    measured = label.Text() + label.Style().font;
    TextStyle bold = label.Style();
    bold.weight = FontWeight::Bold;
    label.GetObject().GetOrAdd<LayoutElement>().preferred.x = std::ceil(TextLayout(label.Text(), bold).Size().x);
    label.Place().MarkDirty();
}

void MenuButtonVR::OnClicked() {
    GuidedSession::Get().SendClick("MenuButtonVR" + menuItem, GetObject(), "MenuButtonVR", "OnClicked");
    onClicked();
}

PageButton& PageButton::Create(Rectangle& parent, int pageNumber) {
    std::string shown = std::to_string(pageNumber + 1);
    auto& button = AddBeside<PageButton>(AddMenuButton("Page" + shown, parent, shown));
    button.pageNumber = pageNumber;
    auto& row = *button.Get<LineLayout>();
    row.padding = glm::vec4(0);
    row.alignment.x = 0.5f;
    return button;
}

void PageButton::Update() {
    Get<VRButton>()->allowGaze = !clickOnly;
    ShowChosen(*Get<VRButton>(), TourLists::currentPage == pageNumber);
}

void PageButton::OnClicked() {
    if (std::exchange(TourLists::currentPage, pageNumber) == pageNumber) return;
    GuidedSession::Get().SendClick("PageButton" + TourLists::currentMenu, GetObject(), "PageButton", "OnClicked");
    onClicked();
}

} // namespace lumora
