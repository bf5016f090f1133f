/*
 * Builds the card of a tour and starts the tour on a click. Create makes the object inactive and
 * Init fills in the addresses, so everything is ready when OnEnable first runs. Each time the card
 * is enabled, it looks for a copy on the device and then reads title and pictures from the copy or
 * the web. Play makes the same choice again at the moment of the click.
 */
#include "editions/zor/ZOR_Preview.h"

#include "editions/zor/InstalledTours.h"
#include "editions/zor/ZOR_Customization.h"
#include "editions/zor/ZOR_DownloadTour.h"
#include "editions/zor/ZOR_MenuManager.h"
#include "engine/base/Log.h"
#include "engine/net/Http.h"
#include "foundation/edition/FontReplacer.h"
#include "state/tour/Navigator.h"
#include "state/tour/TourNames.h"

namespace lumora {

namespace {

bool FileExists(const std::string& file) {
    // With an error code, a path that can't be examined counts as missing instead of throwing an
    // exception.
    std::error_code ignored;
    return !file.empty() && std::filesystem::is_regular_file(file, ignored);
}

} // namespace

ZOR_Preview& ZOR_Preview::Create(const DB::Tours& tour, bool header, Rectangle& parent) {
    Object& object = Object::CreateInactive(tour.sort, &parent.GetObject());
    Rectangle& place = object.Add<Rectangle>().SetSizeOffset(CardFace::size);
    auto& card = object.Add<ZOR_Preview>();
    // The face has to exist before Init, which sets its title and button.
    card.face = CardFace::Build(place);
    card.face.button->onClick.Add(card, [&card] { card.Play(); });
    card.Init(tour, header);
    object.Add<ZOR_DownloadTour>().Init();
    FontReplacer::ChangeFont(object);
    return card;
}

void ZOR_Preview::Init(const DB::Tours& tour, bool header) {
    tourData = tour;
    onlineUrl = tour.tour_url;
    packageUrl = tour.package_url;
    useHeader = header;
    storagePath = InstalledTours::FolderFor(packageUrl);
    // Without a package both paths stay empty, and FileExists then reports no copy.
    if (!storagePath.empty()) storageUrl = storagePath + "pano.xml";
    LookForCopy();

    std::string named = onlineUrl.empty() ? storageUrl : onlineUrl;
    face.title->SetText(NameOfFolder(named));
    headerImage = Rectangle::Create("Header", face.title->Place()).GetObject().Add<Picture>();
    // Stays off until ShowHeader has a texture to show. It also must not take the pointer from the
    // card's button below it.
    headerImage->SetEnabled(false);
    headerImage->pointerTarget = false;
}

void ZOR_Preview::LookForCopy() {
    isStored = FileExists(storageUrl);
    // A stored tour can be clicked in any mode. One without a copy needs both online mode and a
    // web address.
    face.button->SetInteractable(isStored || (!ZOR_MenuManager::isOffline && !onlineUrl.empty()));
}

// Look.

void ZOR_Preview::OnEnable() {
    // The copy may have come or gone while the card was hidden. This has to run before ReadTour,
    // because `isStored` decides where title and pictures come from.
    LookForCopy();
    ReadTour();
}

void ZOR_Preview::ReadTour() {
    StartRoutine(ReadTitle());
    if (!face.picture->GetTexture()) StartRoutine(LoadPictures());
}

/// Reads the title from the tour, because the database has none. The card shows the folder's name until then, and
/// without a connection.
Routine ZOR_Preview::ReadTitle() {
    // A title that was found is kept in `facts` and not read again. After a failure it is still
    // empty, so the next call tries once more.
    if (facts.title.empty())
        co_await TourCardReader::Read(Address::OfTour(isStored ? "file://" + storageUrl : onlineUrl), facts);
    if (!facts.title.empty()) face.title->SetText(facts.title);
}

/// The address of a file in the tour's folder.
std::string ZOR_Preview::PictureAddress(std::string_view file) const {
    if (isStored) return "file://" + storagePath + std::string(file);
    // Replaces everything after the last slash: "tours/a/start.xml" becomes "tours/a/" plus the
    // file. An address without a folder gives an empty text.
    size_t slash = onlineUrl.rfind('/');
    return slash == std::string::npos || slash == 0 ? std::string()
                                                    : onlineUrl.substr(0, slash + 1) + std::string(file);
}

Routine ZOR_Preview::LoadPictures() {
    if (useHeader && !headerImage->GetTexture()) {
        // The name stays visible if the tour has no title picture.
        co_await CardFace::LoadPicture(*headerImage, Address::OfTour(PictureAddress("tourheader-02.png")));
        if (headerImage->GetTexture()) ShowHeader();
    }
    std::string address = PictureAddress("tourpreview-02.png");
    co_await CardFace::LoadPicture(*face.picture, Address::OfTour(address));
    if (!face.picture->GetTexture()) {
        Log::Info("X [ZOR_Preview PreviewImageLoaded] Failed to load preview image: {}", WithoutSecrets(address));
        // Show the edition's picture until the tour has one.
        if (auto* data = ZOR_Customization::Instance())
            if (TexturePtr usual = data->CustomPicture("tour-default"))
                face.picture->SetTexture(usual).SetEnabled(true);
    }
    CardFace::FadeIn(*face.picture);
}

/// Shows the tour's title picture instead of its name, as large as possible.
void ZOR_Preview::ShowHeader() {
    constexpr float height = 32;
    const Texture& picture = *headerImage->GetTexture();
    glm::vec2 size(picture.Width(), picture.Height());
    // One factor for both sides keeps the shape. With 300 of room, a picture of 600 x 100 gets
    // min(0.5, 0.32) = 0.32 and becomes 192 x 32.
    size *= std::min(face.title->Place().Size().x / size.x, height / size.y);
    headerImage->Place().Pin({0, 0.5f}, {0, 0}, size);
    // Turns off only the label, not its object, because the header image is a child of that object
    // and would vanish with it.
    face.title->SetEnabled(false);
    CardFace::FadeIn(*headerImage);
}

// Actions.

void ZOR_Preview::Play() {
    std::string address = onlineUrl;
    // Looks at the disk again, because the file may have been deleted since LookForCopy. If it is
    // gone, the online tour starts instead, except in offline mode.
    bool there = FileExists(storageUrl);
    if (isStored && !there) Log::Error("[ZOR_Preview Play] File not found: {}", storageUrl);
    if (there) address = "file://" + storageUrl;
    if (!there && ZOR_MenuManager::isOffline)
        return Log::Error("[ZOR_Preview Play] Tour not available offline: {}", WithoutSecrets(onlineUrl));
    Log::Info("[ZOR_Preview Play] Start tour: {}", WithoutSecrets(address));
    Navigator::Get().StartTour(Address::OfTour(address), there ? TourType::Storage : TourType::Online, true);
}

} // namespace lumora
