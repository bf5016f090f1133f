#include "library/TourMemory.h"

#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/net/Http.h"
#include "foundation/storage/Addresses.h"
#include "foundation/values/JsonHelper.h"
#include "library/StorageIndex.h"

namespace lumora {

namespace {

constexpr std::string_view favoritesKey = "FavoriteTours", seenKey = "OnlineTours", addedKey = "AddedTours";
/// Replaces the folder of the tours that come with the player.
constexpr std::string_view ownScheme = "player://";

std::string OwnToursAddress() { return "file://" + (StorageIndex::OwnFolder() / "").string(); }

std::string AddressOnDevice(const std::string& portable) {
    if (portable.starts_with(ownScheme)) return FullUrl(portable.substr(ownScheme.size()), OwnToursAddress());
    return portable.starts_with("storage") ? FullUrl(portable, {}) : portable;
}

void SaveList(std::string_view key, const TourList& list) {
    std::vector<Json> items;
    for (auto& [address, tour] : list)
        items.push_back({{"XmlFile", TourMemory::PortableAddress(address)},
                         {"Title", tour.title},
                         {"Author", tour.author},
                         {"ImageFile", TourMemory::PortableAddress(tour.imageFile)},
                         {"TitlesOverridden", tour.titlesOverridden}});
    KeyValueStore::Get().SetText(key, JsonHelper::ToJson(items));
}

TourList LoadList(std::string_view key) {
    auto text = KeyValueStore::Get().GetText(key);
    return text ? TourMemory::MakeTourDict(*text, true) : TourList();
}

void SetInList(std::string_view key, TourList& list, const TourXml& tour, bool isIn) {
    if (isIn)
        list[tour.xmlFile] = tour;
    else
        list.Remove(tour.xmlFile);
    SaveList(key, list);
}

void UpdateList(std::string_view key, TourList& list, const TourXml& tour) {
    TourXml* kept = list.Find(tour.xmlFile);
    auto shown = [](const TourXml& entry) { return std::tie(entry.title, entry.author, entry.imageFile); };
    if (!kept || shown(*kept) == shown(tour)) return;
    *kept = tour;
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
    if (TourLists::xmlFilesFavorites.Remove(address)) SaveList(favoritesKey, TourLists::xmlFilesFavorites);
    if (TourLists::xmlFilesOnline.Remove(address)) SaveList(seenKey, TourLists::xmlFilesOnline);
    if (TourLists::xmlFilesAdded.Remove(address)) SaveList(addedKey, TourLists::xmlFilesAdded);
}

TourList TourMemory::MakeTourDict(std::string_view jsonString, bool addPath) {
    TourList list;
    if (!jsonString.starts_with('{')) {
        Log::Error("[MainMenu MakeTourDict] Invalid JSON string, skipping: {}", jsonString.substr(0, 200));
        return list;
    }
    for (const Json& item : JsonHelper::FromJson<Json>(jsonString)) {
        TourXml tour;
        Fill(item, "XmlFile", tour.xmlFile);
        Fill(item, "Title", tour.title);
        Fill(item, "Author", tour.author);
        Fill(item, "ImageFile", tour.imageFile);
        Fill(item, "TitlesOverridden", tour.titlesOverridden);
        if (addPath)
            for (std::string* address : {&tour.xmlFile, &tour.imageFile}) *address = AddressOnDevice(*address);
        if (!tour.xmlFile.empty()) list[tour.xmlFile] = tour;
    }
    return list;
}

std::string TourMemory::PortableAddress(std::string_view address) {
    std::string own = OwnToursAddress();
    if (address.starts_with(own)) return std::string(ownScheme).append(address.substr(own.size()));
    return GetUniversalUrl(WithoutCredentials(address));
}

} // namespace lumora
