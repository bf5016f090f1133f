/*
 * Runs the menu of tours around one shared value, TourLists::currentMenu. A click, a dropped text
 * or the menu's first appearance reaches ShowMenuItem, which opens a section through Open:
 * ResetMenu clears the old one, ShowSection picks the list, and LoadPreviews cuts out the current
 * page for ShowCards. Slow sources such as the server and the storage index answer later, and
 * their lists are shown if their section is still open. A typed address goes from HandleInput
 * through AddressOf to RequestTour, and ends in LoadPreviews with a list of one.
 */
#include "library/MainMenu.h"

#include "content/InternetManager.h"
#include "engine/base/Log.h"
#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"
#include "engine/net/Http.h"
#include "engine/net/LocalFile.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/Reasons.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/InteractionRule.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/StorageManager.h"
#include "library/CardFace.h"
#include "library/DemoContent.h"
#include "library/EasyUrl.h"
#include "library/InactivityResponse.h"
#include "library/MenuMedia.h"
#include "library/StorageIndex.h"
#include "library/TourAddress.h"
#include "library/TourMemory.h"
#include "library/TourPackageManager.h"
#include "library/settings/SettingsMenu.h"
#include "services/server/FeaturedToursManager.h"
#include "tour/WayOut.h"
#include "ui/canvases/PanelCanvas.h"
#include "xr/pointing/ControllerHandler.h"

#include <algorithm>
#include <map>
#include <ranges>

namespace lumora {

namespace {

const AppSettings& MenuSettings() { return Customization::Get().appSettings; }

bool IsListSection(std::string_view name) {
    return name == "Featured" || name == "Favorites" || name == "Storage" || name == "Online";
}

/// The only section that the edition or the user allows; empty when all are allowed.
std::string OnlySection() {
    // The edition's restriction outranks the user's: with both set, the result is "Storage".
    return MenuSettings().storageOnly ? "Storage" : preferences.showFavOnly.Get() ? "Favorites" : "";
}

std::string FirstSection() {
    std::string wanted = preferences.startMenu.Get();
    // "Viewed" is the preference's word for the section "Online". A value that names no list, an
    // empty one included, falls back to "Featured".
    return wanted == "Viewed" ? "Online" : IsListSection(wanted) ? wanted : "Featured";
}

/// The tours in the folder for tours, and those that were added by their addresses.
TourList OnThisDevice() {
    TourList all = TourLists::xmlFilesStorage;
    for (auto& [address, tour] : TourLists::xmlFilesAdded)
        if (!all.Has(address)) all[address] = tour;
    // An address in both lists keeps its entry from the folder, since an added tour goes in only
    // where the address is still free. Delete checks the two lists in the same order.
    return all;
}

/// Without those that came with the player and are gone. They stay in the list: a later version may have them again.
TourList StillThere(const TourList& tours) {
    TourList there;
    for (auto& [address, tour] : tours)
        if (!StorageIndex::IsGone(address)) there[address] = tour;
    return there;
}

/// The address for a typed text, or the reason why there is none.
FoundTour AddressOf(std::string typed) {
    // Spaces are refused in the host but not after the first "/", "?" or "#". So "myserver/my
    // tour" gets its scheme below, passes, and leaves with "%20" for the space, while "my
    // server/tour" is refused.
    static const Pattern wellFormed(R"(^https?://([^\s/@]*@)?([\w.-]+|\[[0-9a-f:.]+\])(:\d+)?([/?#].*)?$)",
                                    Pattern::IgnoreCase);
    if (typed.starts_with("storage://") || typed.starts_with("storageext://")) typed = FullUrl(typed, {});
    if (const char* home = std::getenv("HOME"); home && typed.starts_with("~/")) typed.replace(0, 1, home);
    if (StartsWithIgnoringCase(typed, "file://")) typed = FindLocalFile(typed.substr(7)).string();
    if (typed.starts_with('/')) {
        FoundTour found = FindTour(typed);
        std::error_code ignored;
        // With the error code, a failed check throws nothing and counts as "does not exist".
        bool exists = std::filesystem::exists(typed, ignored);
        const char* reason = exists ? "MainMenu/NoTourThere" : "MainMenu/NothingThere";
        if (exists && MenuSettings().allowZip && TourPackage::IsPackage(typed)) reason = "MainMenu/Packed";
        // A missing permission is asked about first, because the other reasons would tell the user
        // that nothing is there.
        if (MayNotRead(typed))
            found.error = ReasonForUser({Failure::Kind::NotAllowed});
        else if (found.address.empty())
            found.error =
                LanguageTools::GetTranslation(reason, {}, {typed, GetUserPath(TourPackageManager::packagePath)});
        return found;
    }
    if (!IsWebAddress(typed)) typed.insert(0, "http://");
    if (!wellFormed.Matches(typed)) return {{}, LanguageTools::GetTranslation("MainMenu/InvalidAddress")};
    if (MenuSettings().allowZip && FindTour(typed).address.empty())
        return {{},
                LanguageTools::GetTranslation("MainMenu/Packed", {},
                                              {typed, GetUserPath(TourPackageManager::packagePath)})};
    return {Replace(typed, " ", "%20"), {}};
}

} // namespace

// The index and the package manager are added before the menu, whose Awake subscribes to both. An
// edition with its own menu still gets these, the media and the response to inactivity, but
// neither DemoContent nor MainMenu.
void MainMenu::Build() {
    Object& library = Object::Create("Library");
    library.Add<StorageIndex>();
    library.Add<TourPackageManager>();
    library.Add<MenuMedia>().Init();
    library.Add<InactivityResponse>();
    if (MenuSettings().useCustomMenu) return;
    library.Add<DemoContent>();
    PanelCanvas::Create("MainMenu", Look::ScreenOrder::Menu).GetObject().Add<MainMenu>();
}

void MainMenu::Awake() {
    // A second menu stops here, before it could subscribe to anything or reset the shared lists.
    if (!Claim(*this)) return;
    TourLists::Reset();
    TourMemory::Load();
    currentInput.clear();
    view = MainMenuView::Create(*Get<Rectangle>());
    view->onMenuItem.Add(*this, [this](const std::string& name) { ShowMenuItem(name); });
    // Another page size moves the page borders, so the same list is cut anew. A panel is left
    // alone.
    view->Grid().onPageSize.Add(*this, [this] {
        if (IsListSection(TourLists::currentMenu)) LoadPreviews(TourLists::xmlFiles);
    });
    view->onPage.Add(*this, [this](int page) { TurnTo(page); });
    EasyUrl::Create(GetObject(), view->PanelPlace());

    // Each state other than Menu hides the menu, so leaving for a tour needs no call of its own.
    StateManager::appState.onChanged.Add(*this,
                                         [this](auto, AppState now) { now == AppState::Menu ? Show() : Hide(); });
    EventManager::onTourConfigLoaded.Add(*this, [this](auto&, auto&) { RememberOpenTour(); });
    StorageIndex::The().onListed.Add(*this, [this] { StorageListed(); });
    TourPackageManager::The().onInstalled.Add(*this, [this] {
        // The section with the tours on this device is listed anew.
        if (StateManager::IsMenu() && TourLists::currentMenu != "Storage" && IsListSection(TourLists::currentMenu))
            ShowSection();
    });
    SettingsMenu::onClosed.Add(*this, [this] { LeavePanel(); });
    WayOut::leaveMenuPanel = [this] { return LeavePanel(); };
    // Goes through ShowSection and not Open, so the user keeps the current page. An open panel
    // isn't touched, since ShowSection has no branch for it.
    auto showAgain = [this] {
        if (StateManager::IsMenu()) ShowSection();
    };
    InternetManager::onInternetAvailable.Add(*this, [this, showAgain] {
        showAgain();
        if (StateManager::IsMenu() && TourLists::currentMenu == "Featured") AskForFeatured();
    });
    LanguageTools::onLanguageChanged.Add(*this, showAgain);
    StorageManager::OnStorageChanged.Add(*this, [this, showAgain] {
        // The lists name stored tours by their path in the folder for tours, and an empty one names the folder.
        TourMemory::Load();
        // Otherwise ShowSection would at once show the tours of the former folder again, as
        // OnThisDevice starts from this list.
        TourLists::xmlFilesStorage.Clear();
        // ShowEmptyCard keeps a sign that is already there, and its words may name the former
        // folder. It has to go before the section is shown again.
        if (emptyCard) RemoveCards();
        showAgain();
    });
    // A server may set another list at any time.
    preferences.featuredToursUrl.onChange.Add(*this, [this](Scope) {
        if (MenuSettings().customFeaturedTours && TourLists::currentMenu == "Featured") AskForFeatured();
    });
    preferences.enableGallery.onChange.Add(*this, [](Scope) {
        if (auto& gallery = MenuSettings().galleryObject) gallery->SetActive(preferences.enableGallery.Get());
    });
}

void MainMenu::OnDestroy() {
    // The handler captures the menu and must not outlive it. A second menu that failed to claim
    // the place must leave the handler of the first one alone, hence the comparison.
    if (!Instance() || Instance() == this) WayOut::leaveMenuPanel = nullptr;
}

/// By the time the menu is first needed, an edition has put its own positioner into the scene.
void MainMenu::BindPositioner() {
    // Runs whenever `positioner` is null, from LoadPreviews or ShowCards. An object without an
    // ICardPositioner is dropped with a log entry, and the menu's own grid takes over, so the
    // callers can use the result without a check.
    positioner = MenuSettings().menuCardPositioner;
    if (positioner && !positioner->Get<ICardPositioner>()) {
        Log::Error("[MainMenu] The menuCardPositioner \"{}\" can't place cards", positioner->Name());
        positioner = {};
    }
    if (!positioner) positioner = view->Grid().GetObject();
    positioner->Get<ICardPositioner>()->ResetCards();
}

/// What is dropped onto the window, at any time, is looked for like a typed address.
void MainMenu::Update() {
    const std::string& dropped = Input::State().dropped;
    bool busy = !SplashController::splashFinished || ControllerHandler::messageShown || GuideHoldsControls();
    if (dropped.empty() || busy) return;
    if (!StateManager::IsMenu()) Navigator::Get().ShowMenu(true);
    // Asked again because the call above may not have led to the menu.
    if (!StateManager::IsMenu()) return;
    ShowMenuItem("AddTour");
    // With a restriction to one section, ShowMenuItem opens that section instead of the panel.
    // currentInput tells whether the panel is really open.
    if (currentInput != "AddTour") return;
    EasyUrl& panel = EasyUrl::The();
    panel.tourInputField->SetText(dropped, false);
    panel.ExecuteInput();
}

/// A user who was told where tours belong comes back from the file manager.
void MainMenu::OnFocus(bool focused) {
    // Showing the section again also looks for new packages and refreshes the index, so tours
    // copied in the meantime turn up.
    if (focused && StateManager::IsMenu() && TourLists::currentMenu == "Storage") ShowSection();
}

// Sections.

void MainMenu::Show() {
    view->GetObject().SetActive(true);
    Get<PanelCanvas>()->Recentre();
    DemoContent::The().LookAtDevice();
    // currentMenu is empty until a section has been opened. Later the section that was left
    // appears again on its old page; in demo mode no first section is chosen here.
    if (!TourLists::currentMenu.empty())
        ShowSection();
    else if (!MenuSettings().demoMode)
        ShowMenuItem(FirstSection());
}

// A panel isn't kept for the next time: the menu comes back with the last list. If there was none,
// lastSection is empty and Show chooses the first section again. The list itself is loaded in
// Show, not here.
void MainMenu::Hide() {
    if (TourLists::currentMenu == "AddTour" || TourLists::currentMenu == "Settings") {
        ResetMenu();
        TourLists::currentMenu = lastSection;
    }
    view->GetObject().SetActive(false);
}

void MainMenu::ShowMenuItem(std::string_view menuName) {
    std::string name(menuName), only = OnlySection();
    // The restriction covers the lists and the panel for adding, but not the settings. With
    // "Storage" as the only section, both "Featured" and "AddTour" open "Storage".
    if (!only.empty() && (IsListSection(name) || name == "AddTour")) name = only;
    if (name == "Featured") GetFeatured();
    if (name == "Favorites") GetFavorites();
    if (name == "Storage") GetStorage();
    if (name == "Online") GetOnline();
    if (name == "AddTour") AddTour();
    if (name != "Settings") return;
    // Open comes first, because its ResetMenu hides the settings.
    Open(name);
    SettingsMenu::ShowMenu();
}

/// Shows the last list of featured tours at once, and replaces it when a new one comes.
void MainMenu::GetFeatured() {
    AskForFeatured();
    Open("Featured");
}

void MainMenu::AskForFeatured() {
    // The reply may come after the menu is gone, hence the check of `self`. LoadFeatured drops it
    // if the user has moved on to another section. The flag is ignored, so the known list is shown
    // again in either case.
    StartRoutine(FeaturedToursManager::Instance().FetchTours([self = Ref(this)](bool) {
        if (self) self->LoadFeatured();
    }));
}

void MainMenu::GetFavorites() { Open("Favorites"); }
void MainMenu::GetStorage() { Open("Storage"); }
void MainMenu::GetOnline() { Open("Online"); }

void MainMenu::AddTour() {
    Open("AddTour");
    // Set after Open, whose ResetMenu clears it and disables the input.
    currentInput = "AddTour";
    EasyUrl::The().EnableTourInput();
}

bool MainMenu::LeavePanel() {
    // An open question on a card uses up the wish to go back; the panel is left only at the next
    // one.
    if (CardFace::CloseQuestion()) return true;
    // The others are panels, also of an edition's own.
    if (TourLists::currentMenu.empty() || IsListSection(TourLists::currentMenu)) return false;
    // Closes the panel even if no list was ever open. lastSection is then empty, and ShowMenuItem
    // would change nothing.
    Open({});
    ShowMenuItem(lastSection);
    return true;
}

// The old section is cleared while currentMenu still names it, and the new name must be set before
// ShowSection reads it. Opening starts at page 0; calling ShowSection alone keeps the page.
void MainMenu::Open(std::string_view section) {
    std::string name(section);
    ResetMenu();
    TourLists::currentMenu = name;
    TourLists::currentPage = 0;
    if (IsListSection(name)) lastSection = name;
    ShowSection();
}

void MainMenu::ShowSection() {
    const std::string& section = TourLists::currentMenu;
    if (section == "Featured") LoadFeatured();
    if (section == "Favorites") LoadPreviews(StillThere(TourLists::xmlFilesFavorites));
    if (section == "Online") LoadPreviews(StillThere(TourLists::xmlFilesOnline));
    if (section != "Storage") return;
    StorageIndex& index = StorageIndex::The();
    if (MenuSettings().useStreamingAssets) return LoadPreviews(index.OwnTours());
    // Known tours appear at once, before the folder has been read. If none are known, nothing is
    // loaded yet: the sign for an empty list is left to StorageListed, so it doesn't appear while
    // the search still runs.
    if (TourList known = OnThisDevice(); !known.Empty()) LoadPreviews(known);
    TourPackageManager::The().LookForPackages();
    index.Refresh();
}

void MainMenu::StorageListed() {
    // The listing can end when another section is open, whose cards must stay.
    if (TourLists::currentMenu != "Storage" || MenuSettings().useStreamingAssets) return;
    LoadPreviews(OnThisDevice());
    // An empty list says so itself. Others are of another folder, and the user's own tours seem lost.
    const std::string& missing = StorageManager::missingStoragePath;
    // The order matters: LoadPreviews has just decided about emptyCard, and std::exchange comes
    // last, so the flag is set only when the message is really shown. It then appears once in the
    // life of this menu.
    if (missing.empty() || emptyCard || std::exchange(toldOfMissingFolder, true)) return;
    Dialogs::Get().ShowError(LanguageTools::GetTranslation("MainMenu/FolderMissingText", {}, {GetUserPath(missing)}),
                             LanguageTools::GetTranslation("MainMenu/FolderMissing"));
}

void MainMenu::LoadFeatured() {
    if (TourLists::currentMenu != "Featured") return;
    // The edition's own tours come before the samples.
    TourList all;
    // The key is the tour's own xmlFile, so that the check below finds duplicates by address. For
    // a tour in both lists the featured entry wins.
    for (auto& [address, tour] : TourLists::xmlFilesFeatured) all[tour.xmlFile] = tour;
    for (auto& [address, tour] : StorageIndex::The().OwnTours())
        if (!all.Has(address)) all[address] = tour;
    LoadPreviews(all);
}

// Collects what is known about the open tour from three sources, each replacing the one before:
// the tour itself, its entry in "Online", and a card that shows it now. So a title that came with
// a card is kept. CameFrom follows last, or one of the replacements would undo it.
void MainMenu::RememberOpenTour() {
    PreviewCard::openStamp = TourCardReader::StampOf(TourState::tour.File());
    TourXml tour;
    tour.xmlFile = TourState::currentTourXml;
    tour.home = TourState::tour.Home();
    tour.title = TourState::open.tourDict["tour_title"];
    if (const TourXml* earlier = TourLists::xmlFilesOnline.Find(tour.xmlFile)) tour = *earlier;
    for (auto& card : cards)
        if (card && card->Tour().xmlFile == tour.xmlFile) tour = card->Tour();
    tour.CameFrom(TourState::tour);
    TourMemory::AddSeen(tour);
    TourMemory::Update(tour);
}

// Pages and cards.

void MainMenu::ResetMenu() {
    // Leaves currentMenu as it is; Open and Hide set it afterwards.
    TourLists::xmlFiles.Clear();
    currentInput.clear();
    SettingsMenu::HideMenu();
    EasyUrl::The().DisableTourInput();
    RemoveCards();
}

void MainMenu::RemoveCards() {
    // Stopped first, or a search still running could add its card to the section that opens next.
    pageRequest.Stop();
    view->ShowPages(0);
    ShowCards({});
}

int MainMenu::PageSize() const {
    bool asGrid = preferences.allowGridGallery.Get() && preferences.useGridGallery.Get();
    bool ownPlaces = positioner != &view->Grid().GetObject() && !asGrid;
    int places = int(MenuSettings().menuFillOrder.size());
    // An edition's positioner sets the size by its number of places, unless the grid gallery is
    // both allowed and chosen. The result is at least 1, since LoadPreviews divides by it.
    return std::max(ownPlaces && places > 0 ? places : view->Grid().CardsOnPage(), 1);
}

void MainMenu::LoadPreviews(const TourList& list) {
    if (!positioner) BindPositioner();
    // The list is copied because a caller may pass a temporary one, as RequestTour does. The
    // pointers collected below lead into TourLists::xmlFiles and hold only until that changes.
    // TurnTo passes this very list, which needs no copy.
    if (&list != &TourLists::xmlFiles) TourLists::xmlFiles = list;
    std::vector<const TourXml*> tours;
    for (auto& [address, tour] : TourLists::xmlFiles) tours.push_back(&tour);
    if (MenuSettings().menuPreviewSort && TourLists::currentMenu != "Featured") {
        // Only the pointers are sorted; the list keeps its order. A multimap, because tours with
        // equal keys must not be lost: the copy back relies on an unchanged count.
        std::multimap<std::string, const TourXml*> byName;
        for (const TourXml* tour : tours) byName.emplace(SortingKey(tour->xmlFile), tour);
        std::ranges::copy(byName | std::views::values, tours.begin());
    }

    // Rounds up: 10 tours at 4 a page give (10 + 3) / 4 = 3 pages. If page 5 is asked for, it
    // becomes page 2, whose first tour is number 8, and two cards are shown. An empty list gives 0
    // pages and page 0. currentPage must be set before ShowPages, which reads it.
    int count = int(tours.size()), size = PageSize(), pages = (count + size - 1) / size;
    int first = size * (TourLists::currentPage = std::clamp(TourLists::currentPage, 0, std::max(pages - 1, 0)));
    view->ShowPages(pages);
    if (count == 0) return ShowEmptyCard();
    ShowCards({tours.begin() + first, tours.begin() + std::min(first + size, count)});
}

void MainMenu::TurnTo(int page) {
    TourLists::currentPage = page;
    LoadPreviews(TourLists::xmlFiles);
}

void MainMenu::ShowCards(const std::vector<const TourXml*>& tours) {
    // A server can rename a tour. Otherwise the card has its name from the tour itself.
    auto namesOf = [](const TourXml& tour) {
        return tour.titlesOverridden ? tour.title + "\n" + tour.author : std::string();
    };
    // A card that was destroyed counts as different, so the page is then built anew.
    auto same = [&](auto& card, const TourXml* tour) {
        return card && card->Tour().xmlFile == tour->xmlFile && namesOf(card->Tour()) == namesOf(*tour);
    };
    if (!tours.empty() && std::ranges::equal(cards, tours, same)) {
        // The same tours in the same order keep their cards and are just reloaded. An empty page
        // never ends here, as it has to clear the places.
        for (auto& card : cards) card->Reload();
        return;
    }
    if (!positioner) BindPositioner();
    // Both are reset because cards can be in either: a tour found by its address goes into the
    // grid even if the edition has its own positioner.
    positioner->Get<ICardPositioner>()->ResetCards();
    view->Grid().ResetCards();
    cards.clear();
    if (tours.empty()) return;

    // Only the menu's own grid can leave room for the panel in which a tour was asked for.
    bool belowPanel = view->Grid().leavesFirstRow = currentInput == "AddTour";
    ICardPositioner& places = belowPanel ? view->Grid() : *positioner->Get<ICardPositioner>();
    places.PrepareLayout(int(tours.size()));
    for (const TourXml* tour : tours) {
        bool own = !tour->storedIn.empty() || TourLists::xmlFilesAdded.Has(tour->xmlFile);
        bool offersDeleting = own && TourLists::currentMenu == "Storage" && !MenuSettings().useStreamingAssets;
        PreviewCard& card = PreviewCard::Create(*tour, *view->Grid().Get<Rectangle>(), offersDeleting);
        // Takes a copy of the address, since `tour` points into a list that may have changed by
        // the time the user confirms.
        card.onDeleteConfirmed.Add(*this, [this, address = tour->xmlFile] { Delete(address); });
        cards.emplace_back(card);
        places.AddCard(card.GetObject());
    }
}

void MainMenu::ShowEmptyCard() {
    if (emptyCard) return;
    // Must come before the sign is made, since it resets the places. It also binds the positioner
    // that is used below.
    ShowCards({});
    emptyCard = view->AddEmptyCard();
    positioner->Get<ICardPositioner>()->AddCard(*emptyCard);
}

// A tour in the folder is deleted there, which can fail with a reason; one added by its address is
// only forgotten. After a failure the card stays.
void MainMenu::Delete(const std::string& address) {
    std::string reason;
    if (TourLists::xmlFilesStorage.Has(address))
        reason = StorageIndex::The().Delete(address);
    else if (const TourXml* added = TourLists::xmlFilesAdded.Find(address))
        TourMemory::SetAdded(TourXml(*added), false);
    if (!reason.empty()) return Dialogs::Get().ShowError(reason, LanguageTools::GetTranslation("MainMenu/NotDeleted"));
    for (auto& card : cards)
        if (card && card->Tour().xmlFile == address) positioner->Get<ICardPositioner>()->RemoveCard(card->GetObject());
}

// A tour by its address.

void MainMenu::HandleInput(std::string_view text, const SessionStatus& session) {
    // A search is of no use once the panel is closed, and its card would land in another section.
    if (currentInput != "AddTour") return;
    // Also stops the search before this one, so two never compete for the status line.
    RemoveCards();
    FoundTour found = AddressOf(std::string(Trim(text)));
    if (found.address.empty()) return EasyUrl::The().Complain(found.error);
    EasyUrl::The().SetStatus("MainMenu/Connecting");
    pageRequest = StartRoutine(RequestTour(found.address, session));
}

// Takes its parameters by value, because the routine goes on after HandleInput and its local
// `found` have ended. `busy` keeps the tabs disabled until the routine ends, with or without a
// tour.
Routine MainMenu::RequestTour(std::string address, SessionStatus session) {
    EasyUrl::Busy busy;
    TourFacts facts;
    TourXml tour;
    tour.xmlFile = address;
    tour.ofOtherDevice = session.repeating && !session.near;
    TourCardReader::Forget(address);
    co_await TourCardReader::Read(tour.Where(), facts);
    if (facts.error) {
        Log::Info("[MainMenu] No tour at {}: {}", WithoutSecrets(address), facts.error);
        co_return EasyUrl::The().Complain(ReasonForUser(facts.error));
    }
    EasyUrl::The().SetStatus({});
    // The tour is remembered and shown under the address that reading it gave, which can differ
    // from the typed one.
    tour.xmlFile = facts.xmlFile;
    if (!session.RepeatsWatched()) TourMemory::SetAdded(tour, true);
    LoadPreviews({{tour.xmlFile, tour}});
}

} // namespace lumora
