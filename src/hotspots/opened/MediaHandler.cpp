#include "hotspots/opened/MediaHandler.h"

#include "engine/base/Clock.h"
#include "engine/base/Texts.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/language/Reasons.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/ports/EventManager.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/Addresses.h"
#include "foundation/values/RecordValues.h"
#include "hotspots/HotspotVR.h"
#include "hotspots/marks/FacingCanvas.h"
#include "hotspots/opened/PopupImage.h"
#include "media/overlays/ImageFunctions.h"
#include "media/overlays/OverlayDocument.h"
#include "media/overlays/OverlayFilm.h"
#include "media/overlays/OverlayHostedFilm.h"
#include "media/sound/AudioManager.h"
#include "media/sound/AudioPlayerControl.h"
#include "scripts/VRScript.h"
#include "state/tour/NodeMedia.h"
#include "state/tour/NodeObjects.h"
#include "ui/canvases/InView.h"
#include "ui/look/Look.h"
#include "ui/web/WebViewHolder.h"

#include <map>

namespace lumora {

namespace {

void ShowOverlayPicture(MediaOverlay& overlay, MediaPlace::Half half) {
    bool opened = overlay.stand == MediaOverlay::Stand::Opened;
    auto& view = overlay.AddPicture("Picture").GetObject().Add<ImageView>();
    if (const std::string& id = overlay.options["id"]; !opened && id.find("_hidden") != id.npos)
        overlay.Get<ElementControl>()->Hide();
    else if (!opened && id.find("_hover") != id.npos)
        overlay.GetObject().Add<ImageFunctions>(id, overlay.linkedOverlayName, view);
    view.pointerTarget = false;
    if (opened) view.SetOnPanel();
    float part = half == MediaPlace::Whole ? 1 : 0.5f;
    view.SetPart({{half == MediaPlace::Right ? 0.5f : 0, 0}, {part, 1}});
    auto load = [&overlay, &view, part] {
        view.Load({overlay.Address()}, [&overlay, &view, part](const ImageResult& image) {
            if (!image) {
                std::string reason = ReasonForUser(image.error);
                return overlay.Fail(LanguageTools::GetTranslation("Hotspot/PictureFailed", {}, {reason}), image.error);
            }
            view.pointerTarget = overlay.TakesClicks();
            glm::vec2 authored(GetDictFloat(overlay.options, "width"), GetDictFloat(overlay.options, "height"));
            glm::vec2 size = authored.x > 0 && authored.y > 0 ? authored : image.size * glm::vec2(part, 1);
            overlay.Shown(size * glm::vec2(1, GetDictFloat(overlay.options, "stretch", 1)));
            if (overlay.stand == MediaOverlay::Stand::Opened) overlay.AddCloseButton();
        });
    };
    overlay.onAddressChanged.Add(overlay, load);
    load();
}

Object& ShowOverlayFilm(MediaOverlay& overlay) {
    if (!OverlayHostedFilm::AddTo(overlay)) OverlayFilm::AddTo(overlay);
    return overlay.GetObject();
}

MediaOverlay& PinOverlay(const MediaPlace& place, const char* type) {
    auto& overlay =
        MediaOverlay::Create(place.name, place.record, place.distance, MediaOverlay::Stand::Pinned, place.order);
    overlay.linkedOverlayName = place.linkedName;
    VRScript::SetElementId(overlay.GetObject(), place.record["id"], type);
    return overlay;
}

void PlaceOpenedMedium(Object& object, const Record& options, const char* type, bool level) {
    object.tag = type;
    object.SetParent(NodeObjects::DummyBoth.Get(), false);
    object.SetLocalRotation(Euler(level ? 0 : -GetDictFloat(options, "tilt"), -GetDictFloat(options, "pan"), 0));
    NodeObjects::Place(object);
    VRScript::SetElementId(object, options["id"], type, options["skin_id"]);
}

template <class F> Object* OpenOverlay(HotspotVR& owner, const MediaRequest& request, const char* type,
                                       TourPreference<bool>& level, F fill) {
    if (NodeObjects::DummyBoth && NodeObjects::DummyBoth->Child(request.objectName)) return nullptr;
    auto& overlay = MediaOverlay::Create(request.objectName, request.options,
                                         GetDictFloat(request.options, "distance", 2), MediaOverlay::Stand::Opened);
    Ref<Object> object = overlay.GetObject();
    PlaceOpenedMedium(*object, request.options, type, level.Get());
    // What a script or a timer opens may belong to a mark at which nobody looks.
    ComeIntoView(*object, level.Get());
    overlay.onClosed.Add(owner, [&owner] { owner.Close(); });
    fill(overlay);
    return object.Get();
}

/// Opens a medium, unless the same one was just opened: two marks that lie over each other would open it twice.
template <class F> Object* UnlessJustOpened(const std::string& address, double seconds, F open) {
    struct Recent {
        Ref<Object> medium;
        double until;
    };
    static std::map<std::string, Recent> recent;
    std::erase_if(recent, [](auto& entry) { return !entry.second.medium || entry.second.until <= Time::Now(); });
    Object* medium = recent.contains(address) ? nullptr : open();
    if (medium) recent[address] = {*medium, Time::Now() + seconds};
    return medium;
}

/// The address as the tour's author wrote it, by which another language's file is found.
const std::string& TranslatableAddress(const MediaRequest& request) {
    const std::string& written = request.options["url"];
    return ProjectTranslation::HasTranslation(written) ? written : request.address;
}

Object* OpenMarksPage(HotspotVR& owner, const MediaRequest& request) {
    return WebViewHolder::The().ShowWebView(ProjectTranslation::GetTranslation(TranslatableAddress(request)),
                                            owner.hotspotId, [owner = Ref(owner)] {
                                                if (owner) owner->Close();
                                            });
}

/// The address may say how wide a document is shown, in degrees.
float PdfFov(std::string_view address) {
    constexpr double usual = 50, narrowest = 1, widest = 80;
    return float(std::clamp(ReadNumber(GetUrlParameter(address, "vrfov")).value_or(usual), narrowest, widest));
}

std::string JustBefore(const HotspotVR& hotspot) { return WriteFixed(hotspot.distance - 0.1, 3); }

/// A button at which a sound of the tour waits to be played.
class SoundButton : public Component {
public:
    static void Build(Object& visual, AudioPlayerControl& sound) {
        auto& self = visual.Add<SoundButton>();
        self.sound = sound;
        Rectangle& canvas = FacingCanvas::Create("Canvas", visual);
        Look::ButtonParts play = Look::AddIconButton("Play", canvas, "Film/Play", Look::Icon::play);
        Look::ButtonParts pause = Look::AddIconButton("Pause", canvas, "Film/Pause", Look::Icon::pause);
        play.button->onClick.Add(sound, [&sound] { sound.Play({.toggled = true}); });
        pause.button->onClick.Add(sound, [&sound] { sound.Pause(); });
        self.play = play.place->GetObject();
        self.pause = pause.place->GetObject();
    }
    void Update() override {
        bool playing = sound && sound->Source().IsPlaying();
        play->SetActive(!playing);
        pause->SetActive(playing);
    }

private:
    Ref<AudioPlayerControl> sound;
    Ref<Object> play, pause;
};

/// Lets a mark show whether its sound plays, whoever starts or stops it.
class SoundingMark : public Component {
public:
    SoundingMark(HotspotVR& owner, AudioPlayerControl& sound) : owner(owner), sound(sound) {}
    void Update() override { Show(sound && sound->Source().IsPlaying()); }
    void OnDestroy() override { Show(false); }

private:
    void Show(bool now) {
        if (std::exchange(playing, now) != now && owner) owner->SetPlaying(now);
    }
    Ref<HotspotVR> owner;
    Ref<AudioPlayerControl> sound;
    bool playing = false;
};

} // namespace

void MediaHandler::Register(AudioManager& sounds) {
    HotspotModes::url.open = nullptr;
    if (WebViewHolder::Instance()) HotspotModes::url.open = OpenMarksPage;
    NodeMedia::showImage = [](const MediaPlace& place) {
        MediaOverlay& overlay = PinOverlay(place, "Image");
        ShowOverlayPicture(overlay, place.half);
        return &overlay.GetObject();
    };
    NodeMedia::showVideo = [](const MediaPlace& place) {
        Object& film = ShowOverlayFilm(PinOverlay(place, "Video"));
        if (place.record["id"].find("_hidden") != std::string::npos) film.Get<ElementControl>()->Hide();
        return &film;
    };
    sounds.onPlayerWanted.Add(sounds, SoundButton::Build);
}

Object* MediaHandler::OpenImage(HotspotVR& owner, MediaRequest request) {
    if (owner.hotspotType != HotspotType::Poly) return &PopupImage::Open(owner, request);
    request.SetOptions({{"distance", JustBefore(owner)},
                        {"fov", "60"},
                        {"width", ""},
                        {"height", ""},
                        {"fadeblack", "1"},
                        {"destroyonclick", "1"},
                        {"clickmode", "1"},
                        {"mode", "0"},
                        {"loop", "0"},
                        {"title", owner.Title()}});
    return OpenOverlay(owner, request, "Image", preferences.forceImagesHorizontal,
                       [](MediaOverlay& overlay) { ShowOverlayPicture(overlay, MediaPlace::Whole); });
}

Object* MediaHandler::OpenVideo(HotspotVR& owner, MediaRequest request) {
    request.SetOptions({{"fov", "70"},
                        {"fadeblack", "1"},
                        {"description", owner.Description()},
                        {"target_url", owner.hotspotDict["url"]}});
    if (owner.HasMarker("_notilt")) request.options.Set("tilt", "0");
    return UnlessJustOpened(request.address, 0.5, [&] {
        return OpenOverlay(owner, request, "Video", preferences.forceVideosHorizontal, ShowOverlayFilm);
    });
}

Object* MediaHandler::OpenPdf(HotspotVR& owner, MediaRequest request) {
    request.options.Set("fov", WriteNumber(PdfFov(request.address)));
    // A web server may need the query; a file does not.
    std::string& address = request.address;
    if (!IsWebAddress(address)) address.resize(std::min(address.find('?', address.rfind('/') + 1), address.size()));
    request.options.Set("x_url", request.address);
    return UnlessJustOpened(request.address, 1, [&] {
        return OpenOverlay(owner, request, "Pdf", preferences.forcePdfsHorizontal, OverlayDocument::AddTo);
    });
}

Object* MediaHandler::OpenAudio(HotspotVR& owner, MediaRequest request) {
    request.SetOptions({{"distance", JustBefore(owner)}, {"fov", "80"}});
    // Behind a link in a text, an opener stands in as an area: its sound plays once, as nobody sees that it goes on.
    bool isArea = owner.hotspotType == HotspotType::Poly && !owner.parentHotspot;
    if (isArea && !ContainsIgnoringCase(owner.hotspotId, "_hoveronce")) request.options.Set("loop", "0");
    Object& object = Object::Create(request.objectName);
    PlaceOpenedMedium(object, request.options, "Audio", false);
    auto& sound = AudioPlayerControl::AddTo(object, TranslatableAddress(request), GetDictInt(request.options, "loop"));
    sound.Source().onReady.Add(sound, [&object] { EventManager::onMediaShown(object, true); });
    sound.Source().onFinished.Add(sound, [&object] { object.Destroy(); });
    sound.Source().onError.Add(sound, [&object, &sound](const Failure& reason) {
        Dialogs::Get().ShowError(sound.Failure(reason), "", 5);
        EventManager::onMediaShown(object, false);
        object.Destroy();
    });
    object.Add<SoundingMark>(owner, sound);
    sound.Play({});
    return &object;
}

} // namespace lumora
