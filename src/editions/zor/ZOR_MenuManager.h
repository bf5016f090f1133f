#pragma once

#include "editions/zor/PanoramaAround.h"
#include "editions/zor/Tables.h"
#include "editions/zor/ZOR_Screens.h"
#include "foundation/edition/SettingsClass.h"

#include <optional>
#include <string>
#include <vector>

namespace lumora {

class ZOR_Customization;

/// The edition's menu: viewers log in, choose a location and one of its tours, or a tour of their venue. It also works
/// with what is kept on the device. ZOR_Customization gives it what it shows, and LoginManager the login.
class ZOR_MenuManager : public Component, public SettingsClass, public Singleton<ZOR_MenuManager> {
public:
    using SettingsClass::SettingsClass;
    SETTING(std::string, locationPanoramaDefault, "",
            "the panorama around the tours of a location without one, in the edition's folder");

    void Awake() override;
    void Start() override;
    void OnDestroy() override;

    /// What is shown comes from this device alone.
    static inline bool isOffline = false;

    // Its screens.
    void ShowLogin();
    /// The same for whoever has asked for it: tours that arrive meanwhile do not take its place.
    void ShowAccount();
    void ShowLocationMenu();
    void ShowVenueToursMenu();
    void ShowToursMenu(const DB::Locations& location);
    /// Those that the account has: a venue's tours, or locations.
    void ShowMainMenu();

    // What its buttons do.
    void Login();
    void LogOutConfirm();
    void LogOut();
    void GoOnline();
    void GoOffline();
    /// Deletes the tours that the edition has fetched, and all pictures that are kept.
    void ClearCache();

private:
    void BuildDialogs();
    void BindButtons();
    void Listen();
    void Show(const Ref<MenuSheet>& screen);
    void ShowScreens();
    bool GoBack();

    void UserLoggedIn();
    void AppLoggedIn();
    void LoggedOut();
    void LoginFailed(const std::string& reason);
    void InternetChanged();
    void NameGuest();
    void GuestAppLogin();
    void LoggedIn();
    void LetType(bool on);

    void LocationsReceived(const std::vector<DB::Locations>& locations);
    void ToursReceived(const std::vector<DB::Tours>& tours);
    void DataFailed();
    void ResetLocations();
    void ResetTours();

    void UpdateLocations();
    void UpdateVenueTours();
    void UpdateLocationTours();
    /// When no card is there.
    void TellWhyEmpty(const ZOR_ListScreen& screen);
    Routine LoadSurroundings(DB::Locations location);
    Routine LoadDefaultPanorama();
    /// Null when there is none.
    Routine LoadTexture(std::string address, TexturePtr& texture);

    using Items = ZOR_PaginationController::Items;
    ZOR_Customization* data = nullptr;
    ZOR_LoginScreen login;
    ZOR_ListScreen venue, locations, tours;
    Ref<PanoramaAround> locationPano;
    TexturePtr defaultPano;
    Ref<MenuSheet> current;

    Items venueItems, locationItems, tourItems;
    /// None before they have come, and after a reset.
    std::optional<std::vector<DB::Locations>> locationsData;
    std::optional<std::vector<DB::Tours>> toursData;
    DB::Locations currentLocation;
    /// Instead of them.
    bool dataFailed = false;
    bool staysAtAccount = false;
    RoutineHandle loadingSurroundings;
};

} // namespace lumora
