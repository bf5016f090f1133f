/*
 * Reads the edition's pictures, account, places and tours from the database after a login, passes
 * them on, and keeps copies for use without a network. Pictures and catalogue have separate
 * routines, which a new login restarts and a logout stops. The account's row must come first,
 * because its catalogue selects the tours and decides between a venue and locations.
 * LoadOfflineClientData sends the kept copies through the same callbacks. Pictures that are
 * already in the cache are shown at the start, without waiting for a login.
 */
#include "editions/zor/ZOR_Customization.h"

#include "content/CacheManager.h"
#include "editions/zor/InstalledTours.h"
#include "editions/zor/ZOR_MenuManager.h"
#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/graphics/Drawable.h"
#include "engine/net/Http.h"
#include "foundation/storage/Addresses.h"
#include "foundation/values/ScenePaths.h"
#include "foundation/values/TimeTexts.h"
#include "services/login/LoginManager.h"

#include <fmt/format.h>

namespace lumora {

namespace {

/// Keys of the data that is kept for use without a network.
constexpr const char *keptPictures = "custom_app_data", *keptClient = "custom_client_data",
                     *keptLocations = "custom_location_data", *keptVenue = "custom_venue_data",
                     *keptTours = "custom_tour_data";

void Keep(const char* key, const Json& content) { KeyValueStore::Get().SetText(key, WriteJson(content)); }

// The list is wrapped in an object with one member, because Kept accepts only objects.
template <class Row> void KeepRows(const char* key, const char* member, const std::vector<Row>& rows) {
    Json list = Json::array();
    for (auto& row : rows) list.push_back(DB::WriteRow(row));
    Keep(key, {{member, std::move(list)}});
}

std::optional<Json> Kept(const char* key) {
    std::string text = KeyValueStore::Get().GetText(key).value_or("");
    // Nothing stored is a normal case and isn't logged. Content that can't be read is logged and
    // then treated as missing.
    if (text.empty()) return {};
    std::string error;
    auto content = ParseJson(text, &error);
    if (content && content->is_object()) return content;
    Log::Error("[ZOR_Customization] What is kept as {} can't be read: {}", key, error);
    return {};
}

template <class Row> std::vector<Row> ReadRows(const DatabaseClient::Rows& rows) {
    std::vector<Row> read;
    for (auto& row : rows) read.push_back(DB::ReadRow<Row>(row));
    return read;
}

/// Empty if nothing is stored under this key.
template <class Row> std::optional<std::vector<Row>> KeptRows(const char* key, const char* member) {
    auto content = Kept(key);
    const Json* rows = content ? FindMember(*content, member) : nullptr;
    if (!rows || !rows->is_array()) return {};
    return ReadRows<Row>({rows->begin(), rows->end()});
}

/// The name of the picture's file in the cache. It contains the version, so a new version is downloaded again. Empty if
/// the value is no web address of a picture.
std::string CacheName(const DB::Customization& row) {
    std::string ending = GetFileType(row.value);
    if (ending == "jpeg") ending = "jpg";
    if (!IsWebAddress(row.value) || (ending != "png" && ending != "jpg")) return {};
    // Keyword "logo" with version 3 and an address ending in ".jpeg" gives "logo_v3.jpg".
    return fmt::format("{}_v{}.{}", row.keyword, row.version, ending);
}

TexturePtr TextureIn(const FileRequest& request) {
    // The asset may hold something other than a texture, or nothing after a failure. Both give
    // null, so callers only test the pointer.
    auto* texture = std::get_if<TexturePtr>(&request.loadedAsset);
    if (!texture) Log::Info("[ZOR_Customization] No picture {}: {}", request.url.ForLog(), request.errorMessage);
    return texture ? *texture : nullptr;
}

} // namespace

void ZOR_Customization::Start() {
    if (auto rows = KeptRows<DB::Customization>(keptPictures, "customizationArray"))
        readingPictures = StartRoutine(ShowPictures(std::move(*rows), true));
    LoginManager* login = LoginManager::Instance();
    if (!login) return Log::Error("[ZOR_Customization] The edition needs useLogin");
    auto read = [this] {
        // Both login events lead here. In offline mode the database isn't asked, so the kept data
        // stays in use.
        if (!ZOR_MenuManager::isOffline) LoggedIn();
    };
    login->onUserLoggedIn.Add(*this, read);
    login->onAppLoggedIn.Add(*this, read);
    login->onLoggedOut.Add(*this, [this] {
        readingPictures.Stop();
        readingCatalogue.Stop();
        clientData = {};
    });
}

void ZOR_Customization::LoggedIn() {
    // The routine from Start may still be showing kept pictures. Without this stop, two loops
    // would fill the same entries.
    readingPictures.Stop();
    readingPictures = StartRoutine(ReadPictures());
    readingCatalogue.Stop();
    readingCatalogue = StartRoutine(ReadCatalogue());
}

Routine ZOR_Customization::ReadPictures() {
    auto found = co_await DatabaseClient::Find(DB::Customization::table);
    // Without an answer, the kept rows and the pictures on show stay as they are.
    if (!found) co_return;
    auto rows = ReadRows<DB::Customization>(*found);
    KeepRows(keptPictures, "customizationArray", rows);
    co_await ShowPictures(std::move(rows), false);
}

Routine ZOR_Customization::ShowPictures(std::vector<DB::Customization> rows, bool onlyKept) {
    for (auto& row : rows) {
        std::string file = CacheName(row);
        if (file.empty() || (onlyKept && !CacheManager::CacheFileExists(file))) continue;
        Exchanged& shown = pictures[row.keyword];
        // Start and each login go through largely the same rows. A picture with an unchanged file
        // name, and so an unchanged version, isn't loaded or exchanged again.
        if (shown.file == file && shown.texture) continue;
        // The file is stored under the name from CacheName, so that the next start can find it
        // with CacheFileExists.
        TexturePtr texture =
            TextureIn(co_await CacheManager::LoadAsset(Address::OfProgram(row.value), {.fixedCachePath = file}));
        // After a failure the entry keeps its earlier picture, and the next run tries again.
        if (!texture) continue;
        shown = {file, texture};
        Exchange(row.keyword, texture);
    }
}

void ZOR_Customization::Exchange(const std::string& keyword, const TexturePtr& texture) {
    for (auto& image : customImages) {
        Object* object = image.keyword == keyword ? GetObjectForEdition(image.object) : nullptr;
        if (!object) continue;
        if (auto* picture = object->Get<Picture>()) picture->SetTexture(texture);
        if (auto* mesh = object->Get<MeshRenderer>(); mesh && mesh->material) {
            // The material may be shared with other objects, which would get the picture too if it
            // were changed without a copy.
            mesh->material = mesh->material->Copy();
            mesh->material->Set("_Texture", texture);
        }
    }
}

TexturePtr ZOR_Customization::CustomPicture(std::string_view keyword) const {
    auto found = pictures.find(keyword);
    return found == pictures.end() ? nullptr : found->second.texture;
}

Routine ZOR_Customization::ReadCatalogue() {
    std::optional<DB::Clients> client;
    co_await ReadClient(client);
    // This comes before any kept data is changed, so a failed request leaves the offline data
    // usable.
    if (!client) co_return onDataFailed();
    // The stored data of another catalogue is useless for this account.
    if (auto before = Kept(keptClient); before && DB::ReadRow<DB::Clients>(*before).catalog != client->catalog)
        ForgetOfflineData();
    // This must follow the comparison above, which needs the earlier row, and ForgetOfflineData,
    // which would remove the new one.
    Keep(keptClient, DB::WriteRow(*client));
    clientData = *client;

    Json ofCatalogue{{"catalog", client->catalog}};
    // The answer is only awaited further down, so the tours and the places are requested side by
    // side.
    auto findingTours = DatabaseClient::Find(DB::Tours::table, ofCatalogue);
    bool venue = client->HasVenue();
    auto places = co_await DatabaseClient::Find(venue ? DB::Venues::table : DB::Locations::table,
                                                venue ? ofCatalogue : Json::object());
    // A venue account needs a venue row, and front() below relies on it. An empty list of
    // locations is a valid answer.
    bool whole = places && !(venue && places->empty());
    if (whole && venue) {
        auto found = DB::ReadRow<DB::Venues>(places->front());
        Keep(keptVenue, {{"venueData", DB::WriteRow(found)}});
        TakeVenue(found);
    } else if (whole) {
        auto locations = ReadRows<DB::Locations>(*places);
        KeepRows(keptLocations, "locationData", locations);
        onLocationsReceived(locations);
    }

    auto found = co_await findingTours;
    // Tours are passed on even if the places are missing; onDataFailed is then called as well.
    if (found) {
        auto tours = ReadRows<DB::Tours>(*found);
        // The test tour is added before the rows are stored, so it is also there offline, and its
        // package counts as listed for DeleteOthers.
        if (!testTourUrl.empty()) tours.push_back({.tour_url = testTourUrl, .package_url = testPackageUrl});
        KeepRows(keptTours, "toursArray", tours);
        std::vector<std::string> packages;
        for (auto& tour : tours) packages.push_back(tour.package_url);
        // This may only run after an answer: a failed request taken for an empty list would delete
        // the installed tours of this catalogue.
        InstalledTours::DeleteOthers(client->catalog, packages);
        onToursReceived(tours);
    }
    if (!whole || !found) onDataFailed();
}

// Finds the account's row, or inserts one at its first login. The client stays empty if a request
// that it needs fails, which ReadCatalogue treats as failed data.
Routine ZOR_Customization::ReadClient(std::optional<DB::Clients>& client) {
    auto account = DatabaseClient::CurrentAccount();
    Json own{{"username", account.userName}};
    auto found = co_await DatabaseClient::Find(DB::Clients::table, own);
    if (!found) co_return;
    if (found->empty()) {
        DB::Clients made{.user_id = account.userId, .username = account.userName};
        made.login_first = made.login_last = GetDateTime();
        Json row = DB::WriteRow(made);
        // The database sets these columns itself.
        for (auto field : {"id", "comment", "catalog"}) row.erase(field);
        if (!co_await DatabaseClient::Insert(DB::Clients::table, row)) co_return;
        // The new row is read back, because ReadCatalogue needs the catalogue that the database
        // has set.
        found = co_await DatabaseClient::Find(DB::Clients::table, {{"user_id", account.userId}});
        if (!found || found->empty()) co_return;
        client = DB::ReadRow<DB::Clients>(found->front());
        co_return;
    }
    client = DB::ReadRow<DB::Clients>(found->front());
    // The update is held in a member and not awaited, so the catalogue doesn't wait for it. A new
    // row needs no update, since it was inserted with both times.
    notingLogin = DatabaseClient::Update(DB::Clients::table, own, LoginTimes(*client));
}

Json ZOR_Customization::LoginTimes(const DB::Clients& client) {
    Json times{{"user_id", DatabaseClient::CurrentAccount().userId}, {"login_last", GetDateTime()}};
    // An empty text and the zero date both mean that no login has been noted. Then both columns
    // get the same time; otherwise login_first isn't sent and keeps its value.
    bool isFirst = client.login_first.empty() || client.login_first == "0000-00-00 00:00:00";
    if (isFirst) times["login_first"] = times["login_last"];
    return times;
}

void ZOR_Customization::TakeVenue(const DB::Venues& venue) {
    // The venue may come from the kept data and later from the database. The earlier routine must
    // not put its pictures over the newer ones.
    showingVenue.Stop();
    showingVenue = StartRoutine(ShowVenue(venue));
    onVenueReceived(venue);
}

Routine ZOR_Customization::ShowVenue(DB::Venues venue) {
    auto panorama = CacheManager::LoadAsset(Address::OfProgram(venue.panorama));
    TexturePtr logo = TextureIn(co_await CacheManager::LoadAsset(Address::OfProgram(venue.image)));
    // Without a logo its object is hidden, whereas a panorama that can't be loaded leaves the
    // material unchanged.
    if (venueLogo) venueLogo->SetTexture(logo).GetObject().SetActive(logo != nullptr);
    TexturePtr around = TextureIn(co_await panorama);
    if (around && venuePanorama) venuePanorama->Set("_Texture", around);
}

bool ZOR_Customization::LoadOfflineClientData() {
    auto client = Kept(keptClient);
    if (!client) return false;
    // Otherwise a late answer from the database could replace the offline data on show.
    readingCatalogue.Stop();
    clientData = DB::ReadRow<DB::Clients>(*client);
    if (clientData.HasVenue()) {
        auto kept = Kept(keptVenue);
        if (auto* venue = kept ? FindMember(*kept, "venueData") : nullptr) TakeVenue(DB::ReadRow<DB::Venues>(*venue));
    } else if (auto locations = KeptRows<DB::Locations>(keptLocations, "locationData")) {
        onLocationsReceived(*locations);
    }
    if (auto tours = KeptRows<DB::Tours>(keptTours, "toursArray")) onToursReceived(*tours);
    // True only means that an account was kept. Places or tours that are missing just don't reach
    // their callbacks.
    return true;
}

bool ZOR_Customization::HasOfflineData() {
    auto& store = KeyValueStore::Get();
    // Only the presence of the texts is checked, not whether they can be read. A missing venue or
    // missing locations don't count, since the tours can be listed without them.
    return !store.GetText(keptClient).value_or("").empty() && !store.GetText(keptTours).value_or("").empty();
}

void ZOR_Customization::ForgetOfflineData() {
    for (auto key : {keptPictures, keptClient, keptLocations, keptVenue, keptTours}) KeyValueStore::Get().Remove(key);
}

} // namespace lumora
