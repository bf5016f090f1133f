#include "editions/zor/ZOR_MenuManager.h"

#include "content/CacheManager.h"
#include "content/InternetManager.h"
#include "editions/zor/TourDownloads.h"
#include "editions/zor/ZOR_Customization.h"
#include "editions/zor/ZOR_Location.h"
#include "editions/zor/ZOR_Preview.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/net/Http.h"
#include "engine/pointers/Pointers.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/StateManager.h"
#include "foundation/preferences/Preferences.h"
#include "library/CardFace.h"
#include "panorama/LoadTourData.h"
#include "services/login/LoginManager.h"
#include "tour/WayOut.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/dialogs/DialogManager.h"
#include "ui/widgets/OnScreenKeyboard.h"

#include <set>

namespace lumora {

namespace {

constexpr const char *noInternet = "No hay conexión a Internet disponible.",
                     *checkInternet = "Sin conexión a Internet. Comprueba tu conexión y vuelve a intentarlo.",
                     *offlineMode = "Modo sin conexión activado.", *guest = "guest";

void Enable(const Ref<VRButton>& button, bool on) { button->SetInteractable(on); }
void ShowButton(const Ref<VRButton>& button, bool on) { button->GetObject().SetActive(on); }

/// Whether the rows have the same keys in the same order.
template <class Row>
bool AreSame(const std::optional<std::vector<Row>>& shown, const std::vector<Row>& rows, std::string Row::*key) {
    return shown && std::ranges::equal(*shown, rows, {}, key, key);
}

void DestroyItems(ZOR_PaginationController& paginator, ZOR_PaginationController::Items& items) {
    paginator.SetItems({});
    for (auto& item : std::exchange(items, {}))
        if (item) item->Destroy();
}

} // namespace

void ZOR_MenuManager::Awake() {
    if (!Claim(*this)) return;
    isOffline = false;
    Rectangle& canvas = PanelCanvas::Create("ZOR_Menu", Look::ScreenOrder::Menu);
    login = ZOR_LoginScreen::Build(canvas);
    venue = ZOR_ListScreen::Build("Venue", canvas);
    locations = ZOR_ListScreen::Build("Locations", canvas);
    tours = ZOR_ListScreen::Build("Tours", canvas);
    locationPano = PanoramaAround::AddTo(*tours.sheet);
    for (auto* screen : {&venue, &locations}) ShowButton(screen->back, false);
    locations.title->SetText("Lugares");
    current = login.sheet;
    BuildDialogs();
    BindButtons();
}

void ZOR_MenuManager::BuildDialogs() {
    auto* dialogs = DialogManager::Instance();
    auto add = [&](const char* name, const char* heading, const char* text) -> DialogPanel& {
        DialogPanel& panel = DialogPanel::Create(name, dialogs->CanvasPlace(), heading, text);
        dialogs->Register(panel);
        return panel;
    };
    DialogPanel& logout = add("LogoutConfirm", "¿Cerrar sesión?",
                              "Para volver a ver tus recorridos tendrás que iniciar sesión de nuevo.");
    logout.AddButton("No", "Cancelar");
    logout.AddButton("Yes", "Cerrar sesión", true);
    logout.onButton.Add(*this, [this](auto& button) {
        if (button == "Yes") LogOut();
    });

    // The dialog opens under the pointer. A second click there must not delete anything.
    DialogPanel& reset =
        add("ResetStorage", "¿Borrar las descargas?",
            "Los recorridos descargados siguen en este dispositivo. Si otra persona va a usarlo, puedes borrarlos.");
    reset.AddButton("Yes", "Borrar");
    reset.backButton = reset.AddButton("No", "Conservar", true).button;
    reset.onButton.Add(*this, [this](auto& button) {
        if (button == "Yes") ClearCache();
    });
}

void ZOR_MenuManager::BindButtons() {
    auto bind = [this](const Ref<VRButton>& button, void (ZOR_MenuManager::*action)()) {
        button->onClick.Add(*this, [this, action] { (this->*action)(); });
    };
    bind(login.login, &ZOR_MenuManager::Login);
    bind(login.logout, &ZOR_MenuManager::LogOutConfirm);
    bind(login.mainMenu, &ZOR_MenuManager::ShowMainMenu);
    bind(login.offline, &ZOR_MenuManager::GoOffline);
    bind(login.online, &ZOR_MenuManager::GoOnline);
    bind(tours.back, &ZOR_MenuManager::ShowLocationMenu);
    for (auto* screen : {&venue, &locations, &tours}) bind(screen->account, &ZOR_MenuManager::ShowAccount);
    for (auto& field : {login.username, login.password})
        field->onSubmit.Add(*this, [this](auto&) {
            if (login.login->GetObject().Active() && login.login->Interactable()) Login();
        });
    // Clear the guest's name when the field is selected, so that users needn't delete it.
    login.username->onSelected.Add(*this, [this](auto& name) {
        if (name == guest) login.username->SetText({});
    });
    login.username->onEndEdit.Add(*this, [this](auto&) { NameGuest(); });
}

void ZOR_MenuManager::Start() {
    data = ZOR_Customization::Instance();
    if (!data || !LoginManager::Instance()) {
        Log::Error("[ZOR_MenuManager] It needs a ZOR_Customization in the scene, and AppSettings.useLogin");
        return GetObject().Destroy();
    }
    Listen();
    data->venueLogo = venue.logo;
    data->venuePanorama = PanoramaAround::AddTo(*venue.sheet).material;
    if (!locationPanoramaDefault.empty()) StartRoutine(LoadDefaultPanorama());
    ShowLogin();
    if (LoginManager::CanReachServer()) login.Tell("Iniciando sesión...");
    LoginManager::The().AutoLogin();
}

void ZOR_MenuManager::Listen() {
    LoginManager& manager = LoginManager::The();
    // Ignore a login that ends after the user has gone offline.
    manager.onUserLoggedIn.Add(*this, [this] {
        if (!isOffline) UserLoggedIn();
    });
    manager.onAppLoggedIn.Add(*this, [this] {
        if (!isOffline) AppLoggedIn();
    });
    manager.onLoggedOut.Add(*this, [this] {
        if (!isOffline) LoggedOut();
    });
    manager.onLoginFailed.Add(*this, [this](auto& reason) {
        if (!isOffline) LoginFailed(reason);
    });
    InternetManager::onInternetChanged.Add(*this, [this](bool) { InternetChanged(); });
    data->onLocationsReceived.Add(*this, [this](auto& rows) { LocationsReceived(rows); });
    data->onToursReceived.Add(*this, [this](auto& rows) { ToursReceived(rows); });
    data->onVenueReceived.Add(*this, [this](auto& row) {
        venue.title->SetText(row.name);
        // Remove the pictures of the last venue; the new ones come later.
        data->venueLogo->SetTexture(nullptr);
        data->venuePanorama->Set("_Texture", TexturePtr());
    });
    data->onDataFailed.Add(*this, [this] { DataFailed(); });
    StateManager::appState.onChanged.Add(*this, [this](auto, auto) { ShowScreens(); });
    WayOut::leaveMenuPanel = [this] { return GoBack(); };
}

void ZOR_MenuManager::OnDestroy() {
    if (Instance() && Instance() != this) return;
    WayOut::leaveMenuPanel = nullptr;
    isOffline = false;
}

// Screens.

void ZOR_MenuManager::Show(const Ref<MenuSheet>& screen) {
    current = screen;
    ShowScreens();
}

/// Shows the current screen while the program is in the menu, and hides the others.
void ZOR_MenuManager::ShowScreens() {
    bool arrives = !current->GetObject().Active() && StateManager::IsMenu();
    for (auto& sheet : {login.sheet, venue.sheet, locations.sheet, tours.sheet})
        if (sheet != current) sheet->GetObject().SetActive(false);
    current->GetObject().SetActive(StateManager::IsMenu());
    if (arrives) current->GetObject().GetAbove<PanelCanvas>()->Recentre();
}

bool ZOR_MenuManager::GoBack() {
    if (CardFace::CloseQuestion()) return true;
    if (current == tours.sheet) return ShowLocationMenu(), true;
    return current == login.sheet && login.mainMenu->GetObject().Active() && (ShowMainMenu(), true);
}

void ZOR_MenuManager::ShowAccount() {
    ShowLogin();
    staysAtAccount = true;
}

void ZOR_MenuManager::ShowLogin() {
    staysAtAccount = false;
    Log::Info("[ZOR_MenuManager ShowLogin] Showing login menu");
    bool loggedIn = LoginManager::IsLoggedIn();
    login.heading->SetText(loggedIn ? "Sesión iniciada" : "Iniciar sesión");
    login.Tell({});
    // The button is also shown while the tours are loading or have failed; the menu explains that.
    ShowButton(login.mainMenu, toursData || (loggedIn && !isOffline));
    ShowButton(login.online, isOffline);
    ShowButton(login.offline, !isOffline);
    ShowButton(login.login, !loggedIn && !isOffline);
    ShowButton(login.logout, loggedIn);
    Enable(login.offline, ZOR_Customization::HasOfflineData());
    InternetChanged();
    if (isOffline) login.Tell(offlineMode);

    if (preferences.loginUsername.Get().empty()) {
        preferences.loginUsername.Set(guest);
        preferences.loginPassword.Set("");
    }
    login.username->SetText(preferences.loginUsername.Get(), false);
    login.password->SetText(preferences.loginPassword.Get(), false);
    Show(login.sheet);
}

void ZOR_MenuManager::ShowMainMenu() { data->clientData.HasVenue() ? ShowVenueToursMenu() : ShowLocationMenu(); }

void ZOR_MenuManager::ShowLocationMenu() {
    UpdateLocations();
    Show(locations.sheet);
}

void ZOR_MenuManager::ShowVenueToursMenu() {
    UpdateVenueTours();
    Show(venue.sheet);
}

void ZOR_MenuManager::ShowToursMenu(const DB::Locations& location) {
    currentLocation = location;
    tours.title->SetText(location.name);
    tours.headerImage->SetEnabled(false);
    tours.ShowHeaderImage(!location.header.empty());
    locationPano->SetPicture(defaultPano);
    UpdateLocationTours();
    Show(tours.sheet);
    loadingSurroundings.Stop();
    loadingSurroundings = StartRoutine(LoadSurroundings(location));
}

Routine ZOR_MenuManager::LoadSurroundings(DB::Locations location) {
    TexturePtr header, panorama;
    if (!location.header.empty()) co_await LoadTexture(location.header, header);
    tours.headerImage->SetTexture(header).SetEnabled(header != nullptr);
    if (!header && !location.header.empty()) {
        tours.ShowHeaderImage(false);
        tours.paginator->ShowCurrentPage();
    }
    if (!location.panorama.empty()) co_await LoadTexture(location.panorama, panorama);
    if (panorama) locationPano->SetPicture(panorama);
}

Routine ZOR_MenuManager::LoadTexture(std::string address, TexturePtr& texture) {
    FileRequest picture =
        co_await CacheManager::LoadAsset(Address::OfProgram(address), {.kind = CacheOptions::Kind::Picture});
    if (auto* loaded = std::get_if<TexturePtr>(&picture.loadedAsset)) texture = *loaded;
    if (!texture) Log::Info("[ZOR_MenuManager] Failed to load {}: {}", WithoutSecrets(address), picture.errorMessage);
}

Routine ZOR_MenuManager::LoadDefaultPanorama() {
    co_await LoadTexture("file://" + lumora::Customization::Get().File(locationPanoramaDefault).string(), defaultPano);
}

// Logging in and out.

void ZOR_MenuManager::LetType(bool on) {
    for (auto& field : {login.username, login.password}) {
        if (field->Active()) Pointers::Get().Select(nullptr);
        field->SetInteractable(on);
    }
}

/// Without internet, a login server on this machine can still be reached.
void ZOR_MenuManager::InternetChanged() {
    bool reachable = LoginManager::CanReachServer();
    LetType(reachable && !isOffline && !LoginManager::IsLoggedIn());
    Enable(login.login, reachable);
    Enable(login.logout, reachable && !isOffline);
    Enable(login.online, reachable);
    const std::string& status = login.status->Text();
    if (!reachable)
        login.Tell(noInternet, true);
    else if (status == noInternet || status == checkInternet)
        login.Tell(isOffline ? offlineMode : "");
}

/// An empty name field gets the guest's name.
void ZOR_MenuManager::NameGuest() {
    if (Trim(login.username->Text()).empty()) login.username->SetText(guest);
}

void ZOR_MenuManager::Login() {
    isOffline = false;
    LetType(false);
    NameGuest();
    preferences.loginUsername.Set(login.username->Text());
    preferences.loginPassword.Set(login.password->Text());
    ShowButton(login.mainMenu, false);
    OnScreenKeyboard::Get().HideAll();
    login.Tell("Iniciando sesión...");
    Lower(Trim(login.username->Text())) == guest ? GuestAppLogin() : LoginManager::The().Login();
}

void ZOR_MenuManager::GuestAppLogin() {
    LoginManager::appLoggedIn ? AppLoggedIn() : LoginManager::The().ApplicationLogin();
}

void ZOR_MenuManager::LoggedIn() {
    login.Tell({});
    LetType(false);
    ShowButton(login.login, false);
    ShowButton(login.logout, true);
    ShowButton(login.mainMenu, true);
}

void ZOR_MenuManager::AppLoggedIn() {
    LoggedIn();
    ShowLocationMenu();
}

void ZOR_MenuManager::UserLoggedIn() {
    LoggedIn();
    ShowMainMenu();
}

void ZOR_MenuManager::LoggedOut() {
    ResetLocations();
    ResetTours();
    ShowLogin();
}

void ZOR_MenuManager::LoginFailed(const std::string& reason) {
    const char* words = "Hubo un error al iniciar sesión. Verifica tu nombre de usuario y contraseña.";
    if (reason == "noserver") words = "El servidor no responde. Vuelve a intentarlo más tarde.";
    if (reason == "offline") words = checkInternet;
    if (reason == "expired") words = "Tu sesión ha caducado. Inicia sesión de nuevo.";
    if (reason == "wronglogin") words = "Inicio de sesión fallido. Verifica tu nombre de usuario y contraseña.";
    login.Tell(words, true);
    LetType(true);
    if (reason == "wronglogin") {
        login.password->SetText({}, false);
        login.password->Activate();
    }
    ShowButton(login.login, true);
    ShowButton(login.logout, false);
}

void ZOR_MenuManager::LogOutConfirm() { Dialogs::Get().ShowDialog("LogoutConfirm", {}, {}); }

void ZOR_MenuManager::LogOut() {
    // The next user might not be allowed to see the open tour.
    LoadTourData::ResetTour();
    ZOR_Customization::ForgetOfflineData();
    LoginManager::The().Logoff();
    if (TourDownloads::AreAny()) Dialogs::Get().ShowDialog("ResetStorage", {}, {});
}

void ZOR_MenuManager::GoOnline() {
    if (!LoginManager::CanReachServer()) return login.Tell(noInternet, true);
    isOffline = false;
    ResetLocations();
    ResetTours();
    ShowLogin();
    if (LoginManager::IsLoggedIn()) data->LoggedIn();
}

void ZOR_MenuManager::GoOffline() {
    if (!ZOR_Customization::HasOfflineData()) return login.Tell("Datos sin conexión no disponibles", true);
    isOffline = true;
    ResetLocations();
    ResetTours();
    ShowLogin();
    data->LoadOfflineClientData();
}

void ZOR_MenuManager::ClearCache() {
    LoadTourData::ResetTour();
    TourDownloads::DeleteAll();
    CacheManager::ClearCache();
}

// Data from ZOR_Customization.

void ZOR_MenuManager::LocationsReceived(const std::vector<DB::Locations>& rows) {
    if (AreSame(locationsData, rows, &DB::Locations::keyword))
        return Log::Info("[ZOR_MenuManager LocationsReceived] Locations are the same, not updating");
    ResetLocations();
    locationsData = rows;
    if (rows.empty()) Log::Info("[ZOR_MenuManager LocationsReceived] No locations received");
    for (auto& row : rows)
        locationItems.emplace_back(ZOR_Location::Create(row, *locations.paginator->itemContainer).GetObject());
    locations.paginator->SetItems(locationItems);
    UpdateLocations();
}

void ZOR_MenuManager::ToursReceived(const std::vector<DB::Tours>& rows) {
    dataFailed = false;
    if (AreSame(toursData, rows, &DB::Tours::sort))
        return Log::Info("[ZOR_MenuManager ToursReceived] Tours are the same, not updating");
    ResetTours();
    toursData = rows;
    if (rows.empty()) Log::Info("[ZOR_MenuManager ToursReceived] No tours received");
    bool hasVenue = data->clientData.HasVenue();
    const ZOR_ListScreen& screen = hasVenue ? venue : tours;
    Items& items = hasVenue ? venueItems : tourItems;
    for (auto& row : rows)
        items.emplace_back(ZOR_Preview::Create(row, hasVenue, *screen.paginator->itemContainer).GetObject());
    screen.paginator->SetItems(items);
    if (current != login.sheet || !staysAtAccount) return ShowMainMenu();
    Enable(login.offline, ZOR_Customization::HasOfflineData());
}

void ZOR_MenuManager::DataFailed() {
    dataFailed = true;
    for (auto* screen : {&venue, &locations}) TellWhyEmpty(*screen);
}

void ZOR_MenuManager::ResetLocations() {
    DestroyItems(*locations.paginator, locationItems);
    locationsData.reset();
}

void ZOR_MenuManager::ResetTours() {
    DestroyItems(*tours.paginator, tourItems);
    DestroyItems(*venue.paginator, venueItems);
    toursData.reset();
    dataFailed = false;
}

// Cards.

/// Hides locations without tours.
void ZOR_MenuManager::UpdateLocations() {
    std::set<std::string> withTours;
    for (auto& item : tourItems) withTours.insert(item->Get<ZOR_Preview>()->tourData.location_keyword);
    Items shown = locationItems;
    std::erase_if(shown, [&](const Ref<Object>& item) {
        return !withTours.contains(item->Get<ZOR_Location>()->locationData.keyword);
    });
    locations.paginator->FilterItems(shown);
    TellWhyEmpty(locations);
}

void ZOR_MenuManager::UpdateVenueTours() {
    venue.paginator->FilterItems(venueItems);
    TellWhyEmpty(venue);
}

void ZOR_MenuManager::UpdateLocationTours() {
    Items shown = tourItems;
    std::erase_if(shown, [this](const Ref<Object>& item) {
        return item->Get<ZOR_Preview>()->tourData.location_keyword != currentLocation.keyword;
    });
    tours.paginator->FilterItems(shown);
}

void ZOR_MenuManager::TellWhyEmpty(const ZOR_ListScreen& screen) {
    bool loading = !toursData || (!locationsData && !data->clientData.HasVenue());
    if (screen.paginator->PageCount() > 0)
        screen.TellNothing();
    else if (dataFailed)
        screen.Tell("No se pudieron cargar los recorridos", "Comprueba tu conexión y vuelve a intentarlo.",
                    "Reintentar", [this] {
                        dataFailed = false;
                        ShowMainMenu();
                        data->LoggedIn();
                    });
    else if (!LoginManager::IsLoggedIn() && !isOffline)
        screen.Tell("Todavía no hay nada aquí", "Inicia sesión para ver tus recorridos.", "Iniciar sesión",
                    [this] { ShowLogin(); });
    else if (loading)
        screen.Tell("Cargando recorridos...", {}, {}, {});
    else
        screen.Tell("Todavía no hay nada aquí", "Tu cuenta aún no tiene recorridos.", {}, {});
}

} // namespace lumora
