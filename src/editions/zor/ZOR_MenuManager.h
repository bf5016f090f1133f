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

/// The edition's menu. Users log in, then choose a location and one of its tours, or a tour of their venue. It also
/// works offline with stored data. ZOR_Customization supplies the data, and LoginManager the login.
class ZOR_MenuManager : public Component, public SettingsClass, public Singleton<ZOR_MenuManager> {
public:
    using SettingsClass::SettingsClass;
    SETTING(std::string, locationPanoramaDefault, "",
            "the panorama around the tours of a location without one, in the edition's folder");

    void Awake() override;
    void Start() override;
    void OnDestroy() override;

    /// If true, the menu only shows data that is stored on this device.
    static inline bool isOffline = false;

    // The menu's screens.
    void ShowLogin();
    /// Shows the login screen at the user's request: tours that arrive meanwhile don't replace it.
    void ShowAccount();
    void ShowLocationMenu();
    void ShowVenueToursMenu();
    void ShowToursMenu(const DB::Locations& location);
    /// Shows the venue's tours or the locations, whichever the account has.
    void ShowMainMenu();

    // Actions of the buttons.
    void Login();
    void LogOutConfirm();
    void LogOut();
    void GoOnline();
    void GoOffline();
    /// Deletes all tours that the edition has downloaded, and all cached pictures.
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
    /// Explains why a screen has no cards.
    void TellWhyEmpty(const ZOR_ListScreen& screen);
    Routine LoadSurroundings(DB::Locations location);
    Routine LoadDefaultPanorama();
    /// `texture` is null if there is no picture.
    Routine LoadTexture(std::string address, TexturePtr& texture);

    using Items = ZOR_PaginationController::Items;
    ZOR_Customization* data = nullptr;
    ZOR_LoginScreen login;
    ZOR_ListScreen venue, locations, tours;
    Ref<PanoramaAround> locationPano;
    TexturePtr defaultPano;
    Ref<MenuSheet> current;

    Items venueItems, locationItems, tourItems;
    /// Empty until the data has arrived, and after a reset.
    std::optional<std::vector<DB::Locations>> locationsData;
    std::optional<std::vector<DB::Tours>> toursData;
    DB::Locations currentLocation;
    /// Whether the last attempt to load the data has failed.
    bool dataFailed = false;
    bool staysAtAccount = false;
    RoutineHandle loadingSurroundings;
};

} // namespace lumora
