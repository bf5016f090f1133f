#include "images/ImageLoaders.h"

#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/base/Workers.h"
#include "engine/net/Http.h"
#include "foundation/edition/Customization.h"
#include "foundation/storage/Addresses.h"
#include "state/tour/TourState.h"

namespace lumora {

static void ShowWithin(Object& object, ImageRequest request, std::function<void(bool)> told = {}) {
    Object* own = object.Child("Picture");
    auto& view = (own ? *own : Rectangle::Create("Picture", object).GetObject()).GetOrAdd<ImageView>();
    view.Load(std::move(request), [&view, &room = object.GetOrAdd<Rectangle>(), told](const ImageResult& image) {
        if (glm::vec2 fit = room.Size() / image.size; image)
            view.Place().SetSizeOffset(image.size * std::min(fit.x, fit.y));
        if (told) told(bool(image));
    });
}

void LoadImage::Start() {
    if (!fileName.empty()) LoadImageNow(fileName);
}

void LoadImage::LoadImageNow(const std::string& address) {
    std::string folder = TourState::loadingXmlPath;
    if (folder.empty()) folder = "file://" + Customization::Get().File("./").lexically_normal().string();
    ShowWithin(GetObject(), {FullUrl(address, folder)}, [self = Ref(this)](bool shown) {
        if (self) self->onLoaded(shown);
    });
}

Path LoadTexture::CopyFile() const {
    return Folders::Data() / "images" / ("image-" + RemoveInvalidFileNameChars(imageId));
}

void LoadTexture::ShowCopy() {
    auto version = KeyValueStore::Get().GetInteger("ImageVersion-" + imageId);
    if (version && !fetching.Running()) ShowWithin(GetObject(), {"file://" + CopyFile().string()});
}

void LoadTexture::SetImage(std::string address, int version) {
    auto& store = KeyValueStore::Get();
    fetching.Stop();
    bool same =
        store.GetText("ImageUrl-" + imageId) == address && store.GetInteger("ImageVersion-" + imageId) == version;
    if (std::error_code ignored; same && std::filesystem::exists(CopyFile(), ignored)) return ShowCopy();
    fetching = StartRoutine(Fetch(std::move(address), version));
}

Routine LoadTexture::Fetch(std::string address, int version) {
    HttpResponse response = co_await Http::Get(address);
    auto file = std::make_shared<const std::string>(std::move(response.body));
    auto kept = co_await Workers::Run([file, copy = CopyFile(), came = response.Ok()](std::stop_token) {
        return came && !DecodeImage(*file, 64).Empty() && WriteFile(copy, *file);
    });
    if (!kept || !*kept) {
        Log::Info("[LoadTexture] {} is not kept: {}{}", WithoutSecrets(address), response.error, kept.error);
        co_return ShowWithin(GetObject(), {"file://" + CopyFile().string()});
    }
    KeyValueStore::Get().SetText("ImageUrl-" + imageId, address);
    KeyValueStore::Get().SetInteger("ImageVersion-" + imageId, version);
    ShowWithin(GetObject(), {fmt::format("{}#{}", address, version), file});
}

void TextFormatter::OnEnable() {
    if (Label* label = Get<Label>()) UpdateOriginalText(originalText.empty() ? label->Text() : originalText);
}

void TextFormatter::UpdateOriginalText(std::string text) {
    originalText = std::move(text);
    refreshing.Stop();
    if (Get<Label>() && ActiveAndEnabled()) refreshing = StartRoutine(Refresh());
}

Routine TextFormatter::Refresh() {
    for (bool eachFrame = SkinPlaceholders::HasDynamicPlaceholders(originalText); Enabled();) {
        Get<Label>()->SetText(SkinPlaceholders::FormatWithPlaceholders(originalText));
        if (!eachFrame && updateInterval <= 0) break;
        co_await (eachFrame ? NextFrame() : Seconds(std::max(updateInterval, 0.1f)));
    }
}

} // namespace lumora
