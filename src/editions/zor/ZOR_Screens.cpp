/*
 * Builds the widgets of the menu's two kinds of screens and returns them as structs of references.
 * The list screen joins a grid of places, a paginator, a header image and a notice; the login
 * screen is a panel with fields, a status line and buttons. Nothing here decides what is shown:
 * the owner of a struct fills in the data, connects the buttons and calls Tell. An exception is
 * the paginator's event, which is connected here to keep the grid's layout in step with the page.
 */
#include "editions/zor/ZOR_Screens.h"

#include "foundation/edition/Customization.h"
#include "foundation/edition/FontReplacer.h"
#include "library/CardFace.h"

namespace lumora {

namespace {

constexpr float barHeight = MenuSheet::barHeight;

/// Makes text readable on any panorama; invisible on the plain ground.
Plate& AddGround(Rectangle& row) {
    constexpr float aside = 16;
    Rectangle& place = Rectangle::Create("Ground", row).Fill(-aside, 0, -aside, 0);
    // Keeps the ground out of the row's layout, so that it lies under the whole row instead of
    // taking a place beside the texts.
    place.GetObject().Add<LayoutElement>().ignore = true;
    return Look::AddPlate(place, 12, Look::ink);
}

/// A logo as high as its bar. It takes no room until it has a texture.
class BarLogo : public Picture {
public:
    void LateUpdate() override {
        auto& wish = GetObject().GetOrAdd<LayoutElement>();
        const TexturePtr& shown = GetTexture();
        // Acts only when a texture appears or goes away, so the layout isn't marked dirty in every
        // frame.
        if (std::exchange(wish.ignore, !shown) == !shown) return;
        // Keeps the picture's shape: a texture of 400 x 100 becomes four times as wide as the bar
        // is high.
        if (shown) wish.preferred = {barHeight * float(shown->Width()) / float(shown->Height()), barHeight};
        Place().MarkDirty();
    }
};

Ref<VRButton> AddBarButton(std::string name, Rectangle& parent, std::string_view words, const char* icon) {
    return Look::AddButton(std::move(name), parent, words, icon).button;
}

/// Adds places in the order of the sheet's rows.
void AddPlaces(ZOR_PaginationController& paginator, CardGrid& grid) {
    Rectangle& room = *grid.Get<Rectangle>();
    for (int i = 0; i < CardGrid::gridCards; i++) {
        // ShowHeaderImage finds the places again by these names, which count from 1. Both have to
        // change together.
        Rectangle& place = Rectangle::Create("Place" + std::to_string(i + 1), room, CardFace::size);
        paginator.itemPositions.emplace_back(place);
        grid.AddCard(place.GetObject());
    }
    // Holds the cards of other pages. It isn't added to the grid as a card, since it is no place
    // for one.
    paginator.itemContainer = Rectangle::Create("Waiting", room);
}

VRInputField& AddLabelledField(std::string name, Rectangle& panel, std::string_view words, float width) {
    // The label and the field share a column of their own, so the panel treats them as one entry.
    Rectangle& group = *Look::AddColumn(name, panel, 4).Get<Rectangle>();
    Look::AddText("Label", group, words, Look::small, Look::mist);
    VRInputField& field = Look::AddField("Field", group, width);
    field.shared = false;
    return field;
}

} // namespace

// Cards in pages.

ZOR_ListScreen ZOR_ListScreen::Build(std::string name, Rectangle& canvas) {
    ZOR_ListScreen screen;
    MenuSheet& sheet = MenuSheet::Create(std::move(name), canvas);
    screen.sheet = sheet;
    screen.back = AddBarButton("Back", sheet.Header(), "Lugares", Look::Icon::back);
    LineLayout& title = Look::AddRow("Title", sheet.Header(), 16);
    title.GetObject().Add<LayoutElement>().preferred.y = barHeight;
    AddGround(*title.Get<Rectangle>());
    screen.logo = Rectangle::Create("Logo", *title.Get<Rectangle>()).GetObject().Add<BarLogo>();
    screen.title = Look::AddText("Text", *title.Get<Rectangle>(), {}, Untagged(Look::heading));
    screen.account = AddBarButton("Account", sheet.Tools(), "Cuenta", nullptr);

    LineLayout& pages = Look::AddRow("List", sheet.Pages(), 4);
    Plate& plate = Look::AddPlate(*pages.Get<Rectangle>(), 12, Look::ink);
    ZOR_PaginationController& paginator = pages.GetObject().Add<ZOR_PaginationController>();
    AddPlaces(paginator, sheet.Grid());
    // Only the first call has an effect, and it hides the container, so the places and the
    // container must be set before it.
    paginator.InitPagination();
    screen.paginator = paginator;
    // Captures the components and not `screen`, which is a local struct that is gone after the
    // return.
    paginator.onPageShown.Add(sheet, [&sheet, &paginator, &plate](int count) {
        // A single page has no number buttons, and the plate would be an empty strip.
        plate.SetEnabled(paginator.PageCount() > 1);
        sheet.Grid().PrepareLayout(count);
    });

    Rectangle& frame = Rectangle::Create("HeaderImage", sheet.PanelPlace()).Fill();
    screen.headerImage = frame.GetObject().Add<Picture>().SetCover(true).SetRadius(16);
    // Uses the sheet, the paginator and the header image, so all three must be set by now.
    screen.ShowHeaderImage(false);

    Rectangle& notice = Look::AddPanelColumn("Notice", *sheet.Grid().Get<Rectangle>(), 520);
    screen.notice = notice.GetObject();
    screen.noticeHeading = Look::AddText("Heading", notice, {}, Look::heading);
    screen.noticeText = Look::AddText("Text", notice, {}, Look::text);
    LineLayout& row = Look::AddRow("Buttons", notice);
    row.alignment.x = 1;
    row.padding.w = 12;
    // The text is only a start value; Tell replaces it before the button is seen.
    screen.noticeButton = Look::AddButton("Go", *row.Get<Rectangle>(), "-", nullptr, Look::ButtonKind::Main).button;
    screen.TellNothing();
    FontReplacer::ChangeFont(sheet.GetObject());
    return screen;
}

void ZOR_ListScreen::ShowHeaderImage(bool on) const {
    headerImage->GetObject().SetActive(on);
    CardGrid& grid = sheet->Grid();
    // The grid's flag remembers the state. If it doesn't change, the list of places is already
    // right.
    if (std::exchange(grid.leavesFirstRow, on) == on) return;
    // The places always exist; this only changes how many are used.
    size_t rows = on ? 1 : 2, count = size_t(CardGrid::gridCards) / 2 * rows;
    auto& places = paginator->itemPositions;
    // Only the references are dropped; the place objects stay in the grid. The cards don't move
    // until the paginator shows a page again, so the caller has to set the items or call
    // ShowCurrentPage afterwards.
    places.clear();
    for (size_t i = 0; i < count; i++)
        places.emplace_back(grid.GetObject().Child("Place" + std::to_string(i + 1))->Get<Rectangle>());
}

// Replaces the whole previous message. The cards are not hidden here, so the caller has to empty
// the paginator itself.
void ZOR_ListScreen::Tell(std::string_view heading, std::string_view text, std::string_view button,
                          std::function<void()> onButton) const {
    notice->SetActive(true);
    noticeHeading->SetText(heading);
    noticeText->SetText(text);
    noticeText->GetObject().SetActive(!text.empty());
    // Hides the row around the button as well, so that its padding leaves no gap below the text.
    noticeButton->GetObject().Parent()->SetActive(!button.empty());
    noticeButton->SetButtonText(button);
    // Otherwise the actions of earlier messages would run too when the button is clicked.
    noticeButton->onClick.RemoveAll();
    if (onButton) noticeButton->onClick.Add(*noticeButton, std::move(onButton));
}

// Leaves the old texts and action in place, which does no harm because Tell sets them all anew.
void ZOR_ListScreen::TellNothing() const { notice->SetActive(false); }

// Logging in.

ZOR_LoginScreen ZOR_LoginScreen::Build(Rectangle& canvas) {
    // The fields are 600 - 2 * 25 = 550 wide, which leaves room at the edges of the panel.
    constexpr float width = 600, inset = 25;
    ZOR_LoginScreen screen;
    MenuSheet& sheet = MenuSheet::Create("Login", canvas);
    screen.sheet = sheet;
    LineLayout& brand = Look::AddRow("Brand", sheet.Header(), 16);
    Look::AddLogo(*brand.Get<Rectangle>(), barHeight).GetObject().Add<LayoutElement>().preferred = glm::vec2(barHeight);
    // Read once while building, so the settings must be loaded by then, and a later change does
    // not reach this title.
    const std::string& name = Customization::Get().appSettings.menuTitleText;
    Look::AddText("Title", *brand.Get<Rectangle>(), name, Look::OneLine(Look::heading));

    Rectangle& panel = Look::AddPanelColumn("Panel", sheet.Sheet(), width, 16);
    screen.heading = Look::AddText("Heading", panel, {}, Look::heading);
    screen.username = AddLabelledField("Username", panel, "Usuario", width - 2 * inset);
    screen.password = AddLabelledField("Password", panel, "Contraseña", width - 2 * inset);
    screen.password->SetContent(InputField::Content::Password);
    screen.status = Look::AddText("Status", panel, {}, Untagged(Look::small, 2), Look::mist);
    // Reserves two lines even while the status is empty, so the buttons below don't jump when a
    // message appears.
    screen.status->GetObject().Add<LayoutElement>().smallest.y = 2 * Look::small.lineHeight;

    Rectangle& buttons = *Look::AddRow("Buttons", panel, 8).Get<Rectangle>();
    // Both switches are built, and none of the buttons is hidden here. The owner has to show those
    // that fit the current state.
    screen.offline = AddBarButton("Offline", buttons, "Sin conexión", Look::Icon::offline);
    screen.online = AddBarButton("Online", buttons, "Con conexión", Look::Icon::webPage);
    // Takes the free width, which pushes the buttons after it to the other end of the row.
    Look::TakeRest(Rectangle::Create("Room", buttons));
    screen.logout = AddBarButton("Logout", buttons, "Cerrar sesión", nullptr);
    screen.mainMenu = AddBarButton("MainMenu", buttons, "Recorridos", nullptr);
    screen.login = Look::AddButton("Login", buttons, "Entrar", nullptr, Look::ButtonKind::Main).button;
    FontReplacer::ChangeFont(sheet.GetObject());
    return screen;
}

void ZOR_LoginScreen::Tell(std::string_view words, bool failed) const {
    status->SetText(words);
    // Sets the colour each time, so that a progress message after a failure doesn't keep the
    // failure's colour.
    status->SetTint(failed ? Look::clay : Look::mist);
}

} // namespace lumora
