/*
 * Builds and updates the visible parts of the menu: the header with its sections, the tools, the
 * pager and the sign for an empty list. It loads no tours itself. Clicks leave through onMenuItem
 * and onPage, and the owner answers by changing TourLists and calling ShowPages or AddEmptyCard.
 * Both read TourLists, so the current section and page must be set before they are called.
 */
#include "library/MainMenuView.h"

#include "content/InternetManager.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/FontReplacer.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/StorageManager.h"
#include "library/StorageIndex.h"
#include "ui/widgets/MenuButtons.h"

namespace lumora {

MainMenuView& MainMenuView::Create(Rectangle& canvas) {
    MenuSheet& sheet = MenuSheet::Create("View", canvas);
    auto& view = sheet.GetObject().Add<MainMenuView>();
    // The Build methods place their parts on this sheet, so it is set before them.
    view.sheet = sheet;
    sheet.hasSmallPages = true;
    view.BuildHeader();
    view.BuildTools();
    view.BuildPager();
    // Reaches just what exists by now. Page buttons and the empty sign are made later and
    // therefore call ChangeFont themselves.
    FontReplacer::ChangeFont(view.GetObject());
    return view;
}

// Follows the section and the sheet's shape in each frame, so no caller has to report a change. On
// a small sheet the button for adding loses its words, and the tip shows them instead.
void MainMenuView::LateUpdate() {
    sheet->Sheet().GetObject().SetActive(TourLists::currentMenu != "Settings");
    bool small = sheet->GetShape() == CardGrid::Shape::Small;
    addWords->GetObject().SetActive(!small);
    addTip->SetEnabled(small);
}

void MainMenuView::BuildHeader() {
    const AppSettings& settings = Customization::Get().appSettings;
    Rectangle& header = sheet->Header();
    LineLayout& brand = Look::AddRow("Brand", header, 16);
    brand.GetObject().Add<LayoutElement>().preferred.y = MenuSheet::barHeight;
    if (settings.menuLogoEnabled)
        Look::AddLogo(*brand.Get<Rectangle>(), MenuSheet::barHeight).GetObject().Add<LayoutElement>().preferred =
            glm::vec2(MenuSheet::barHeight);
    if (!settings.menuTitleText.empty())
        Look::AddText("Title", *brand.Get<Rectangle>(), settings.menuTitleText, Look::OneLine(Look::heading),
                      Customization::Get().colorSettings.uiMenuTextColor);

    Rectangle& sections = *Look::AddRow("Sections", header, 4).Get<Rectangle>();
    // Each name serves twice: as the section that onMenuItem reports and as the end of the text's
    // key, so "Storage" is labelled by "MainMenu/Storage". A new name also needs a branch in
    // MainMenu::ShowMenuItem, which ignores unknown ones.
    for (std::string name : {"Featured", "Favorites", "Storage", "Online"}) {
        MenuButtonVR& button = MenuButtonVR::Create(sections, name, "MainMenu/" + name);
        button.onClicked.Add(*this, [this, name] { onMenuItem(name); });
        if (name == "Featured")
            button.available = [] {
                // Without internet the section is still of use if the player has its own tours,
                // because LoadFeatured adds them to the list.
                return InternetManager::internetAccessible || !StorageIndex::The().OwnTours().Empty();
            };
    }
}

void MainMenuView::BuildTools() {
    Rectangle& tools = sheet->Tools();
    Look::ButtonParts add = Look::AddButton("AddTour", tools, "MainMenu/AddTour", Look::Icon::plus);
    addWords = add.label;
    addTip = add.place->GetObject().Add<ButtonTip>();
    addTip->SetWords("MainMenu/AddTour");
    MenuButtonVR::AddTo(*add.button, "AddTour").onClicked.Add(*this, [this] { onMenuItem("AddTour"); });

    VRButton& settings = *Look::AddIconButton("Settings", tools, "MainMenu/Settings", Look::Icon::settings).button;
    settings.onClick.Add(*this, [this] { onMenuItem("Settings"); });
    // Hides the button only; ShowMenuItem("Settings") still works.
    preferences.hideSettings.Follow(settings, [&settings](bool hide) { settings.GetObject().SetActive(!hide); });
}

void MainMenuView::BuildPager() {
    Rectangle& pager = sheet->Pages();
    // The first page follows the last one.
    auto addButton = [this, &pager](std::string name, const char* icon, int by) {
        auto parts = Look::AddIconButton(name, pager, "TourMenu/" + name, icon, Look::ButtonKind::Quiet);
        parts.icon->SetStyle({.font = parts.icon->Style().font, .size = 24, .lineHeight = 24});
        parts.icon->Get<LayoutElement>()->preferred = glm::vec2(24);
        parts.button->sendToRemote = true;
        parts.button->onClick.Add(*this, [this, by] {
            // Adding `pages` keeps the sum from being negative, as % would keep the sign: from
            // page 0 of 5, back gives (0 - 1 + 5) % 5 = 4, and forward from page 4 gives 0. The
            // check prevents a division by zero.
            if (pages > 0) onPage((TourLists::currentPage + by + pages) % pages);
        });
    };
    addButton("Previous", Look::Icon::back, -1);
    numbers = Look::AddRow("Numbers", pager, 8).Get<Rectangle>();
    addButton("Next", Look::Icon::forward, 1);
    pager.GetObject().SetActive(false);
}

void MainMenuView::ShowPages(int count) {
    constexpr int most = 7;
    pages = count;
    sheet->Pages().GetObject().SetActive(pages > 1);
    // Shows at most 7 numbers with the current page in the middle, where the ends allow it. Of 20
    // pages, page 10 gives 7 to 13; page 19 would start at 16 but is held at 13, so the row stays
    // full.
    int first = std::clamp(TourLists::currentPage - most / 2, 0, std::max(pages - most, 0));
    int end = std::min(first + most, pages);
    // Buttons still in the window are kept. A destroyed button's reference turns empty, which also
    // removes entries whose button went some other way.
    std::erase_if(pageButtons, [&](auto& entry) {
        if (entry.first < first || entry.first >= end) entry.second->Destroy();
        return !entry.second;
    });
    for (int page = first; page < end; page++) {
        if (pageButtons.contains(page)) continue;
        PageButton& button = PageButton::Create(*numbers, page);
        button.onClicked.Add(*this, [this, page] { onPage(page); });
        // After turning back, new buttons belong before the kept ones, so each is put at its place
        // in the window.
        button.GetObject().SetSiblingIndex(page - first);
        FontReplacer::ChangeFont(button.GetObject());
        pageButtons[page] = button.GetObject();
    }
}

Object& MainMenuView::AddEmptyCard() {
    const AppSettings& settings = Customization::Get().appSettings;
    const std::string& section = TourLists::currentMenu;
    Rectangle& card = Look::AddPanelColumn("EmptyCard", *Grid().Get<Rectangle>(), 520);
    const std::string& missing = StorageManager::missingStoragePath;
    // Only "Storage" depends on the folder; elsewhere a missing one doesn't explain an empty list.
    bool folderMissing = section == "Storage" && !missing.empty();
    Look::AddText("Heading", card, folderMissing ? "MainMenu/FolderMissing" : "MainMenu/Nothing", Look::heading);
    if (section != "Storage" || !settings.brandedVersion)
        Look::AddText("Text", card, {}, Look::text)
            .SetText(folderMissing
                         ? LanguageTools::GetTranslation("MainMenu/FolderMissingText", {}, {GetUserPath(missing)})
                         : LanguageTools::GetTranslation("MainMenu/Empty" + section, {},
                                                         {StorageManager::preferredStoragePathText}));

    // With a restriction to one section, ShowMenuItem would lead the button straight back here, so
    // there is none.
    if (!settings.storageOnly && !settings.demoMode && !preferences.showFavOnly.Get()) {
        LineLayout& row = Look::AddRow("Buttons", card);
        row.alignment.x = 1;
        row.padding.w = 12;
        // "Storage" leads to adding a tour. "Featured" leads to itself, since opening it asks the
        // server again, hence the words for another try. The other lists lead to "Featured".
        std::string leadsTo = section == "Storage" ? "AddTour" : "Featured";
        const char* words = section == "Storage"    ? "MainMenu/AddTour"
                            : section == "Featured" ? "Dialog/TryAgain"
                                                    : "MainMenu/ShowAll";
        VRButton& button = *Look::AddButton("Go", *row.Get<Rectangle>(), words, nullptr, Look::ButtonKind::Main).button;
        button.sendToRemote = true;
        button.onClick.Add(*this, [this, leadsTo] { onMenuItem(leadsTo); });
    }
    FontReplacer::ChangeFont(card.GetObject());
    return card.GetObject();
}

} // namespace lumora
