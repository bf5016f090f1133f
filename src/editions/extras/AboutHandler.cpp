/*
 * Builds a menu button, a drop-down menu and text pages from the edition's settings, or works with
 * objects that the scene supplies. Awake builds, Start closes everything, and from then on the
 * actions only switch objects on and off. ClickDropdown, ShowAbout and CloseAbout hide what may be
 * open before they show anything else. The state shared with the menu of tours is
 * TourLists::currentMenu: ClickDropdown writes its section there, and Update closes everything
 * once another section stands in it.
 */
#include "editions/extras/AboutHandler.h"

#include "engine/base/Texts.h"
#include "engine/scene/MethodTable.h"
#include "library/MainMenu.h"
#include "state/tour/TourLists.h"
#include "ui/look/Look.h"
#include "ui/widgets/ScrollingText.h"

namespace lumora {

/// The menu of tours treats this menu as one of its sections.
static const char* const aboutSection = "About";

// The array exists for its initialisers, which register the actions by name; nothing reads its
// values.
[[maybe_unused]] static const bool aboutCallable[] = {
    MethodTable::Add<AboutHandler>("ClickDropdown", [](AboutHandler& about, auto) { about.ClickDropdown(); }),
    MethodTable::Add<AboutHandler>("CloseAbout", [](AboutHandler& about, auto) { about.CloseAbout(); }),
    MethodTable::Add<AboutHandler>("ShowAbout", [](AboutHandler& about, std::string_view number) {
        // An argument that is not a number opens page 1.
        about.ShowAbout(ReadInteger(number).value_or(1));
    })};

static void SetShown(const Ref<Object>& object, bool on) {
    if (object) object->SetActive(on);
}

// Look.

void AboutHandler::BuildParts() {
    auto* place = Get<Rectangle>();
    // The child "Head" marks a finished build. Without this test a second call would append every
    // button and page again.
    if (pages.empty() || !place || GetObject().Child("Head")) return;
    BuildMenu(place->Fill());
    for (const Page& page : pages) BuildPage(*place, page);
}

void AboutHandler::BuildMenu(Rectangle& room) {
    constexpr glm::vec2 corner{64, 40};
    constexpr float height = 48, width = 280, above = 12, inset = 20;
    Rectangle& head =
        Look::AddRow("Head", room).Get<Rectangle>()->Pin({0, 0}, corner - glm::vec2(inset, 0), {2 * width, height});
    auto open = Look::AddButton("Open", head, title, nullptr, Look::ButtonKind::Quiet);
    open.button->onToggle.Add(*this, [this] { ClickDropdown(); });

    Rectangle& menu = Look::AddPanelColumn("Menu", room, width, 8);
    // The menu starts at y = 40 + 48 + 12 = 100, which is 12 below the end of the button's row at
    // 88.
    menu.Pin({0, 0}, corner + glm::vec2(0, height + above), {width, 0});
    // Both settings get the same object, so that showing and hiding work alike for a built menu
    // and for a separate menu and background from the scene.
    dropdownMenu = dropdownPanel = menu.GetObject();
    for (size_t i = 0; i < pages.size(); i++) {
        auto row =
            Look::AddButton("Page" + std::to_string(i + 1), menu, pages[i].title, nullptr, Look::ButtonKind::Quiet);
        // The number is copied into the handler because the loop variable is gone by the time of a
        // click. It counts from 1, as ShowAbout expects.
        row.button->onClick.Add(*this, [this, number = int(i + 1)] { ShowAbout(number); });
        buttons.emplace_back(row.place->GetObject());
    }
}

void AboutHandler::BuildPage(Rectangle& room, const Page& page) {
    constexpr float width = 720;
    constexpr int mostLines = 14;
    Rectangle& panel = Look::AddPanelColumn("Text" + std::to_string(infoImages.size() + 1), room, width);
    Rectangle& top = *Look::AddRow("Top", panel).Get<Rectangle>();
    Look::TakeRest(Look::AddText("Heading", top, page.title, Look::OneLine(Look::heading)).Place());
    auto close = Look::AddIconButton("Close", top, "Dialog/Close", Look::Icon::close);
    close.button->onClick.Add(*this, [this] { CloseAbout(); });
    ScrollingText::Create("Text", panel, Look::text, mostLines).SetText(page.text);
    // ShowAbout finds a page by its position here, so pages must be appended in the order of their
    // buttons.
    infoImages.emplace_back(panel.GetObject());
}

// Actions.

void AboutHandler::Start() {
    HideDropdown();
    HideInfo();
}

void AboutHandler::Update() {
    // The flag covers only the menu. A page can be open while it is false, so the pages are asked
    // themselves.
    bool open = dropdownActive || std::ranges::any_of(infoImages, [](auto& page) { return page && page->Active(); });
    if (!open || !MainMenu::Instance() || TourLists::currentMenu == aboutSection) return;
    HideDropdown();
    HideInfo();
}

void AboutHandler::ClickDropdown() {
    if (dropdownActive) return CloseAbout();
    HideInfo();
    ShowDropdown();
    if (auto* menu = MainMenu::Instance()) {
        menu->ResetMenu();
        // Must be set before the next Update, which would otherwise find another section and close
        // the menu again.
        TourLists::currentMenu = aboutSection;
    }
}

void AboutHandler::ShowDropdown() {
    for (auto& part : {dropdownMenu, dropdownPanel}) SetShown(part, true);
    for (auto& button : buttons) SetShown(button, true);
    dropdownActive = true;
}

void AboutHandler::HideDropdown() {
    // The buttons keep their own state: those made by BuildMenu are children of the menu and
    // vanish with it.
    for (auto& part : {dropdownMenu, dropdownPanel}) SetShown(part, false);
    dropdownActive = false;
}

void AboutHandler::HideInfo() {
    for (auto& page : infoImages) SetShown(page, false);
}

void AboutHandler::ShowAbout(int number) {
    HideDropdown();
    HideInfo();
    // Any other number leaves the menu and all pages closed.
    if (number >= 1 && number <= int(infoImages.size())) SetShown(infoImages[size_t(number - 1)], true);
}

void AboutHandler::CloseAbout() {
    HideInfo();
    HideDropdown();
    if (auto* menu = MainMenu::Instance()) menu->LeavePanel();
}

} // namespace lumora
