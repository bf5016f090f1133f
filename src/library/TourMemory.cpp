#include "library/TourMemory.h"

#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/net/Http.h"
#include "foundation/storage/Addresses.h"
#include "foundation/values/JsonHelper.h"
#include "foundation/values/StoredRecord.h"
#include "library/StorageIndex.h"

#include <array>
#include <map>

namespace lumora {

/// What is kept of a tour.
static void VisitMembers(TourXml& tour, auto visit) {
    visit("XmlFile", tour.xmlFile);
    visit("Title", tour.title);
    visit("Author", tour.author);
    visit("ImageFile", tour.imageFile);
    visit("Home", tour.home);
    visit("Reach", tour.reach);
    visit("OfOtherDevice", tour.ofOtherDevice);
    visit("TitlesOverridden", tour.titlesOverridden);
}

namespace {

constexpr std::string_view favoritesKey = "FavoriteTours", seenKey = "OnlineTours", addedKey = "AddedTours";
/// Replaces the folder of the tours that come with the player.
constexpr std::string_view ownScheme = "player://";

std::string OwnToursAddress() { return "file://" + (StorageIndex::OwnFolder() / "").string(); }

std::string AddressOnDevice(const std::string& portable) {
    if (portable.starts_with(ownScheme)) return FullUrl(portable.substr(ownScheme.size()), OwnToursAddress());
    return portable.starts_with("storage") ? FullUrl(portable, {}) : portable;
}

TourXml WithAddresses(TourXml tour, auto&& change) {
    for (std::string* address : {&tour.xmlFile, &tour.imageFile, &tour.home}) *address = change(*address);
    return tour;
}

/// The lists as this player has last read or written them.
std::map<std::string_view, std::string> lastTexts;

void SaveList(std::string_view key, const TourList& list) {
    std::vector<Json> items;
    for (auto& [address, tour] : list)
        items.push_back(StoredRecord::Write(WithAddresses(tour, TourMemory::PortableAddress)));
    KeyValueStore::Get().SetText(key, lastTexts[key] = JsonHelper::ToJson(items));
}

TourList LoadList(std::string_view key) {
    auto text = KeyValueStore::Get().GetText(key);
    lastTexts[key] = text.value_or("");
    return text ? TourMemory::MakeTourDict(*text, true) : TourList();
}

/// Call this before a list changes: another player that runs at the same time may have changed it too, and writing this
/// one's list would undo that.
void CatchUp(std::string_view key, TourList& list) {
    if (auto text = KeyValueStore::Get().GetText(key); text && *text != lastTexts[key]) list = LoadList(key);
}

std::array<std::pair<std::string_view, TourList*>, 3> KeptLists() {
    return {{{favoritesKey, &TourLists::xmlFilesFavorites},
             {seenKey, &TourLists::xmlFilesOnline},
             {addedKey, &TourLists::xmlFilesAdded}}};
}

void SetInList(std::string_view key, TourList& list, const TourXml& tour, bool isIn) {
    CatchUp(key, list);
    if (isIn)
        list[tour.xmlFile] = tour;
    else
        list.Remove(tour.xmlFile);
    SaveList(key, list);
}

void UpdateList(std::string_view key, TourList& list, const TourXml& tour) {
    const TourXml* kept = list.Find(tour.xmlFile);
    auto shown = [](const TourXml& entry) { return std::tie(entry.title, entry.author, entry.imageFile, entry.reach); };
    if (!kept || shown(*kept) == shown(tour)) return;
    CatchUp(key, list);
    if (TourXml* still = list.Find(tour.xmlFile)) *still = tour;
    SaveList(key, list);
}

} // namespace

void TourMemory::Load() {
    TourLists::xmlFilesFavorites = LoadList(favoritesKey);
    TourLists::xmlFilesOnline = LoadList(seenKey);
    TourLists::xmlFilesAdded = LoadList(addedKey);
}

void TourMemory::SetFavorite(const TourXml& tour, bool isFavorite) {
    SetInList(favoritesKey, TourLists::xmlFilesFavorites, tour, isFavorite);
}

void TourMemory::SetAdded(const TourXml& tour, bool isAdded) {
    SetInList(addedKey, TourLists::xmlFilesAdded, tour, isAdded);
}

void TourMemory::AddSeen(const TourXml& tour) {
    CatchUp(seenKey, TourLists::xmlFilesOnline);
    TourList seen{{tour.xmlFile, tour}};
    for (auto& [address, earlier] : TourLists::xmlFilesOnline)
        if (seen.Size() < mostSeen && !seen.Has(address)) seen[address] = earlier;
    TourLists::xmlFilesOnline = std::move(seen);
    SaveList(seenKey, TourLists::xmlFilesOnline);
}

void TourMemory::Update(const TourXml& tour) {
    UpdateList(favoritesKey, TourLists::xmlFilesFavorites, tour);
    UpdateList(seenKey, TourLists::xmlFilesOnline, tour);
    UpdateList(addedKey, TourLists::xmlFilesAdded, tour);
}

void TourMemory::Forget(std::string_view address) {
    for (auto [key, list] : KeptLists()) {
        CatchUp(key, *list);
        if (list->Remove(address)) SaveList(key, *list);
    }
}

void TourMemory::Follow(const std::string& from, const std::string& to) {
    for (auto [key, list] : KeptLists()) {
        CatchUp(key, *list);
        if (from == to || !list->Has(from)) continue;
        TourList moved;
        for (auto& [address, tour] : *list) {
            TourXml& same = moved[address == from ? to : address] = tour;
            if (address == from) same.xmlFile = to;
        }
        *list = std::move(moved);
        SaveList(key, *list);
    }
}

TourList TourMemory::MakeTourDict(std::string_view jsonString, bool addPath) {
    TourList list;
    if (!jsonString.starts_with('{')) {
        Log::Error("[MainMenu MakeTourDict] Invalid JSON string, skipping: {}", jsonString.substr(0, 200));
        return list;
    }
    for (const Json& item : JsonHelper::FromJson<Json>(jsonString))
        Guarded("TourMemory.MakeTourDict", [&] {
            auto tour = StoredRecord::Read<TourXml>(item);
            if (addPath) tour = WithAddresses(tour, AddressOnDevice);
            if (!tour.xmlFile.empty()) list[tour.xmlFile] = tour;
        });
    return list;
}

std::string TourMemory::PortableAddress(std::string_view address) {
    std::string own = OwnToursAddress();
    if (address.starts_with(own)) return std::string(ownScheme).append(address.substr(own.size()));
    return GetUniversalUrl(WithoutCredentials(address));
}

} // namespace lumora
