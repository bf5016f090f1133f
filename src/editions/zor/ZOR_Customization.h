#pragma once

#include "editions/zor/Tables.h"
#include "engine/base/Event.h"
#include "engine/graphics/Material.h"
#include "engine/scene/Component.h"
#include "engine/ui/Graphic.h"
#include "foundation/edition/SettingsClass.h"
#include "services/login/DatabaseClient.h"

#include <map>
#include <string>
#include <vector>

namespace lumora {

/// A picture in the scene that the edition's database can replace.
class CustomImage : public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    SETTING(std::string, keyword, "", "as the database names it");
    SETTING(std::string, object, "", "the path of a picture or of a mesh in the scene");
};

/// Reads from the edition's database what an account may see, after each login: its tours, and their locations or the
/// venue. The last answers are stored for use without a network. The menu listens to the events and shows the data.
class ZOR_Customization : public Component, public SettingsClass, public Singleton<ZOR_Customization> {
public:
    using SettingsClass::SettingsClass;
    SETTING(std::vector<CustomImage>, customImages, {}, "pictures that the database can exchange");
    SETTING(std::string, testTourUrl, "", "a tour that is added to every list; empty: none");
    SETTING(std::string, testPackageUrl, "", "its zip archive");

    void Awake() override { Claim(*this); }
    void Start() override;

    /// Reads everything from the database. Called automatically after a login.
    void LoggedIn();
    /// Shows the stored data without asking the database. False if there is none.
    bool LoadOfflineClientData();
    /// Whether LoadOfflineClientData has enough data.
    static bool HasOfflineData();
    /// Deletes the stored data at a logout, so that the next account doesn't see it.
    static void ForgetOfflineData();

    /// The account that is logged in; empty before the first answer.
    DB::Clients clientData;
    /// Also called if the list is empty or has not changed. Locations or the venue come before the tours.
    Event<const std::vector<DB::Locations>&> onLocationsReceived;
    Event<const DB::Venues&> onVenueReceived;
    Event<const std::vector<DB::Tours>&> onToursReceived;
    /// The database did not answer, or has no venue for this account. The menu can keep what it shows.
    Event<> onDataFailed;

    /// Where to show the venue's pictures. Set by the code that builds the venue's screen.
    Ref<Picture> venueLogo;
    MaterialPtr venuePanorama;

    /// The database's picture for a keyword, such as "tour-default" for tours without a picture. Null: use the built-in
    /// one.
    TexturePtr CustomPicture(std::string_view keyword) const;

private:
    using Rows = DatabaseClient::Rows;

    Routine ReadPictures();
    /// Shows the pictures that are already on this device, or downloads the others too.
    Routine ShowPictures(std::vector<DB::Customization> rows, bool onlyKept);
    void Exchange(const std::string& keyword, const TexturePtr& texture);

    Routine ReadCatalogue();
    /// Reads the account's row, and creates it at the first login.
    Routine ReadClient(std::optional<DB::Clients>& client);
    static Json LoginTimes(const DB::Clients& client);
    void TakeVenue(const DB::Venues& venue);
    Routine ShowVenue(DB::Venues venue);

    struct Exchanged {
        std::string file;
        TexturePtr texture;
    };
    std::map<std::string, Exchanged, std::less<>> pictures;
    RoutineHandle readingPictures, readingCatalogue, showingVenue;
    Pending<bool> notingLogin;
};

} // namespace lumora
