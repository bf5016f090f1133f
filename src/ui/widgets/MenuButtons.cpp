#include "ui/widgets/MenuButtons.h"

#include "engine/scene/MethodTable.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/GuidedSession.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/StorageManager.h"
#include "state/tour/TourLists.h"

namespace lumora {

static const bool menuButtonsRepeatable =
    MethodTable::Add<MenuButtonVR>("OnClicked", [](MenuButtonVR& button, std::string_view) { button.OnClicked(); }) &&
    MethodTable::Add<PageButton>("OnClicked", [](PageButton& button, std::string_view) { button.OnClicked(); });

template <class T> static T& AddMenuButton(std::string name, Rectangle& parent, std::string_view words) {
    auto parts = Look::AddButton(std::move(name), parent, words, nullptr, Look::ButtonKind::Quiet,
                                 VRButton::VRButtonTypes::GalleryMenu);
    T& added = parts.place->GetObject().Add<T>();
    parts.button->onClick.Add(added, [&added] { added.OnClicked(); });
    return added;
}

static void ShowChosen(VRButton& button, bool chosen) {
    if (button.Chosen() == chosen) return;
    button.SetChosen(chosen);
    button.buttonText->SetWeight(chosen ? FontWeight::Bold : FontWeight::Medium);
}

MenuButtonVR& MenuButtonVR::Create(Rectangle& parent, std::string menuItem, std::string_view words) {
    auto& button = AddMenuButton<MenuButtonVR>(menuItem, parent, words);
    button.menuItem = std::move(menuItem);
    return button;
}

void MenuButtonVR::Start() {
    auto show = [this](auto&, auto& key, auto&) {
        GetObject().SetActive(!Customization::Get().appSettings.storageOnly && !Preferences::GetBool(key));
    };
    Preferences::RegisterEvent("global", "bHideMenuButtons", *this, show, true);
}

void MenuButtonVR::Update() {
    VRButton& button = *Get<VRButton>();
    bool noStorage = menuItem == "Storage" && !StorageManager::internalFound && !StorageManager::externalFound;
    button.SetInteractable(!noStorage && (!available || available()));
    ShowChosen(button, TourLists::currentMenu == menuItem);
}

void MenuButtonVR::OnClicked() {
    GuidedSession::Get().SendClick("MenuButtonVR" + menuItem, GetObject(), "MenuButtonVR", "OnClicked");
    onClicked();
}

PageButton& PageButton::Create(Rectangle& parent, int pageNumber) {
    std::string shown = std::to_string(pageNumber + 1);
    auto& button = AddMenuButton<PageButton>("Page" + shown, parent, shown);
    button.pageNumber = pageNumber;
    auto& row = *button.Get<LineLayout>();
    row.padding = glm::vec4(0);
    row.alignment.x = 0.5f;
    return button;
}

void PageButton::Update() { ShowChosen(*Get<VRButton>(), TourLists::currentPage == pageNumber); }

void PageButton::OnClicked() {
    if (std::exchange(TourLists::currentPage, pageNumber) == pageNumber) return;
    GuidedSession::Get().SendClick("PageButton" + TourLists::currentMenu, GetObject(), "PageButton", "OnClicked");
    onClicked();
}

} // namespace lumora
