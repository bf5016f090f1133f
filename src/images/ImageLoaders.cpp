/*
 * Puts single pictures and placeholder texts on scene objects. Both picture components end in
 * ShowWithin, which finds or makes a "Picture" child on the object or its board and lets an
 * ImageView there do the loading. LoadTexture::Load chooses between the kept copy, the default and
 * a fetch, going by the address and version noted in KeyValueStore. Fetch notes these only after
 * the copy is written, so the two stay in step. Work asked for while the object is hidden is taken
 * up again in OnEnable.
 */
#include "images/ImageLoaders.h"

#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/base/Workers.h"
#include "engine/net/Http.h"
#include "engine/scene/Pace.h"
#include "engine/scene/Tween.h"
#include "engine/ui/Canvas.h"
#include "foundation/edition/Customization.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/StorageManager.h"
#include "state/tour/TourState.h"

namespace lumora {

/// The object itself if it is part of an interface; else a board at its place, a metre high and wide.
static Object& BoardOf(Object& object) {
    if (object.Get<Rectangle>()) return object;
    Object* board = object.Child("Board");
    // 200 units at a scale of 0.005 make the metre: 200 * 0.005 = 1.
    return board ? *board : Canvas::CreateInWorld("Board", glm::vec2(200), 0.005f, &object).GetObject();
}

static void ShowWithin(Object& holder, ImageRequest request, std::function<void(const ImageResult&)> told = {}) {
    Object& object = BoardOf(holder);
    Object* own = object.Child("Picture");
    auto& view = (own ? *own : Rectangle::Create("Picture", object).GetObject()).GetOrAdd<ImageView>();
    // What an edition has put onto the object stays before its picture.
    if (!own) view.GetObject().SetSiblingIndex(0);
    view.Load(std::move(request), [&view, &room = object.GetOrAdd<Rectangle>(), told](const ImageResult& image) {
        // The smaller ratio wins, so the whole picture fits: 400 x 100 in a room of 200 x 200
        // gives 0.5 and 2, hence 200 x 50. A failure has size 0, and its ratio is not used.
        if (glm::vec2 fit = room.Size() / image.size; image)
            view.Place().SetSizeOffset(image.size * std::min(fit.x, fit.y));
        if (told) told(image);
    });
}

void LoadImage::Start() {
    // A name without "://" is taken as a file of the edition.
    bool isAddress = fileName.find("://") != fileName.npos;
    if (!fileName.empty())
        Show(Address::OfProgram(isAddress ? fileName : "file://" + Customization::Get().File(fileName).string()));
}

void LoadImage::LoadImageNow(const std::string& address) { Show(TourState::Named(address)); }

void LoadImage::Show(Address address) {
    ShowWithin(GetObject(), {std::move(address)}, [self = Ref(this)](const ImageResult& image) {
        if (self) self->onLoaded(image);
    });
}

Path LoadTexture::CopyFile() const {
    // Each edition has a server of its own, which may give another picture the same name.
    Path own = Folders::Data() / "images" / Customization::Get().Name();
    return (useTourFolder ? Path(StorageManager::preferredStoragePath) : own) /
           ("image-" + RemoveInvalidFileNameChars(imageId));
}

Address LoadTexture::DefaultAddress() const {
    return Address::OfProgram("file://" + Customization::Get().File(defaultTexture).string());
}

void LoadTexture::OnEnable() {
    // Hiding the object ends the work.
    if (isLoading) Load();
}

void LoadTexture::Start() {
    if (fadeInOnLoaded) BoardOf(GetObject()).GetOrAdd<CanvasGroup>().alpha = 0;
    // SetImage has already called Load if a picture was announced before the start.
    if (!announced) Load();
}

void LoadTexture::Show(ImageRequest request) {
    bool isDefault = request.address == DefaultAddress();
    ShowWithin(GetObject(), request, [self = Ref(this), isDefault](const ImageResult& shown) {
        if (!self) return;
        // Loading at once would replace the view's handle while its callback still runs. A failed
        // default is not tried again, or this would go round for ever.
        if (!shown && !isDefault && !self->defaultTexture.empty())
            return void(self->After(0, [self] { self->Show({self->DefaultAddress()}); }));
        // Reached after a final failure too, so that an object waiting for its fade doesn't stay
        // unseen.
        self->isLoading = false;
        self->FadeIn();
    });
}

void LoadTexture::FadeIn() {
    if (auto* group = fadeInOnLoaded ? BoardOf(GetObject()).Get<CanvasGroup>() : nullptr)
        Tween::Float(*group, "alpha", group->alpha, 1, {.seconds = fadeDuration, .ease = Ease::SineInOut},
                     [group](float alpha) { group->alpha = alpha; });
}

void LoadTexture::SetImage(Address address, int version) {
    announced.emplace(std::move(address), version);
    Load();
}

void LoadTexture::Load() {
    isLoading = true;
    // The flag stays set, and OnEnable calls this again.
    if (!ActiveAndEnabled()) return;
    // An older fetch must not come in later and replace the newer picture.
    fetching.Stop();
    auto& store = KeyValueStore::Get();
    auto kept = store.GetInteger("ImageVersion-" + imageId);
    // Only the edition's own picture has no version: an earlier edition may have named another one.
    Address own = Address::OfProgram(filePath);
    // The edition's own address is noted with version 0. If the kept one was another address, the
    // copy counts as missing, and the next line announces the new address.
    if (!announced && kept == 0 && store.GetText("ImageUrl-" + imageId) != own.Text()) kept.reset();
    if (!announced && (!kept || !useCache) && own) announced.emplace(own, 0);
    if (!announced) {
        if (kept) return ShowCopy();
        return defaultTexture.empty() ? void() : Show({DefaultAddress()});
    }
    auto& [address, version] = *announced;
    bool same = store.GetText("ImageUrl-" + imageId) == address.Text() && kept == version;
    // With isUrl off, the copy is shown whatever was announced. Otherwise address, version and
    // file must all be there, or the picture is fetched.
    if (std::error_code ignored; !isUrl || (useCache && same && std::filesystem::exists(CopyFile(), ignored)))
        return ShowCopy();
    fetching = StartRoutine(Fetch(address, version));
}

Routine LoadTexture::Fetch(Address address, int version) {
    HttpResponse response = co_await Http::Get(address);
    auto file = std::make_shared<const std::string>(std::move(response.body));
    auto kept =
        co_await Workers::Run([file, copy = CopyFile(), came = response.Ok(), keep = useCache](std::stop_token) {
            // The order matters: only a file that can be decoded may overwrite the copy, so an
            // error page from the server leaves the last good picture in place.
            return came && !DecodeImage(*file, 64).Empty() && (!keep || WriteFile(copy, *file));
        });
    if (!kept || !*kept) {
        Log::Info("[LoadTexture] {} is not kept: {}{}", address.ForLog(), response.error, kept.error);
        co_return ShowCopy();
    }
    if (useCache) {
        KeyValueStore::Get().SetText("ImageUrl-" + imageId, address.Text());
        KeyValueStore::Get().SetInteger("ImageVersion-" + imageId, version);
    }
    // Pictures are shared by address, so the version is made part of the name: "x#4" is not taken
    // for "x#3", which may still be held.
    Show({address.ServedAt(fmt::format("{}#{}", address.Text(), version)), file});
}

void TextFormatter::OnEnable() {
    label = Get<Label>();
    if (!label && !originalText.empty()) label = BoardOf(GetObject()).GetOrAdd<Label>();
    // The label's own text is stored as the original, so the next enabling starts from the
    // placeholders and not from their filled-in result.
    if (label) UpdateOriginalText(originalText.empty() ? label->Text() : originalText);
}

void TextFormatter::UpdateOriginalText(std::string text) {
    originalText = std::move(text);
    refreshing.Stop();
    if (label && ActiveAndEnabled()) refreshing = StartRoutine(Refresh());
}

Routine TextFormatter::Refresh() {
    for (bool eachFrame = SkinPlaceholders::HasDynamicPlaceholders(originalText); label && Enabled();) {
        label->SetText(SkinPlaceholders::ForReaders(SkinPlaceholders::FormatSealed(originalText)));
        if (!eachFrame && updateInterval <= 0) break;
        // An interval of 0.02 is raised to 0.1 seconds; dynamic placeholders ignore the interval
        // and are filled in each frame.
        co_await (eachFrame ? AnyFrame() : Seconds(std::max(updateInterval, 0.1f)));
    }
}

} // namespace lumora
