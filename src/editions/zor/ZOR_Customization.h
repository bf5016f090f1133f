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

/// A picture of the scene that the edition's database can exchange.
class CustomImage : public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    SETTING(std::string, keyword, "", "as the database names it");
    SETTING(std::string, object, "", "the path of a picture or of a mesh in the scene");
};

/// Reads what an account may see from the edition's database, after each login: its tours, and their locations or the
/// venue. The last answers are kept for when there is no network. The menu listens, and shows them.
class ZOR_Customization : public Component, public SettingsClass, public Singleton<ZOR_Customization> {
public:
    using SettingsClass::SettingsClass;
    SETTING(std::vector<CustomImage>, customImages, {}, "pictures that the database can exchange");
    SETTING(std::string, testTourUrl, "", "a tour that is added to every list; empty: none");
    SETTING(std::string, testPackageUrl, "", "its zip archive");

    void Awake() override { Claim(*this); }
    void Start() override;

    /// Asks for everything anew; after a login it does so by itself.
    void LoggedIn();
    /// The same from what is kept, without asking anybody. False when there is nothing.
    bool LoadOfflineClientData();
    /// Whether there is enough for that.
    static bool HasOfflineData();
    /// After a logout, for the next account.
    static void ForgetOfflineData();

    /// Who is logged in; empty before the first answer.
    DB::Clients clientData;
    /// Also when the list is the same as before, or empty. Locations or the venue come before the tours.
    Event<const std::vector<DB::Locations>&> onLocationsReceived;
    Event<const DB::Venues&> onVenueReceived;
    Event<const std::vector<DB::Tours>&> onToursReceived;
    /// The database did not answer, or knows nothing of this account's venue. What is shown can stay.
    Event<> onDataFailed;

    /// Where the venue's pictures go, once they have come. Whoever builds its screen puts them here.
    Ref<Picture> venueLogo;
    MaterialPtr venuePanorama;

    /// What the database gives for a keyword, such as "tour-default" for tours without a picture. Null: the own one.
    TexturePtr CustomPicture(std::string_view keyword) const;

private:
    using Rows = DatabaseClient::Rows;

    Routine ReadPictures();
    /// Those that are on this device already, or all.
    Routine ShowPictures(std::vector<DB::Customization> rows, bool onlyKept);
    void Exchange(const std::string& keyword, const TexturePtr& texture);

    Routine ReadCatalogue();
    /// The account's row, which is made at its first login.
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
