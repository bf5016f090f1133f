#include "media/overlays/OverlayFilm.h"

#include "engine/base/Texts.h"
#include "engine/graphics/Camera.h"
#include "engine/net/Http.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/language/Reasons.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/StateManager.h"
#include "foundation/values/RecordValues.h"
#include "media/films/FilmBar.h"
#include "media/films/FilmFiles.h"
#include "media/films/MediaControlPanel.h"
#include "media/films/PanoramaScreen.h"
#include "media/films/WaitingRing.h"
#include "media/sound/DirectionalAudio.h"
#include "state/tour/NodeState.h"
#include "state/tour/TourState.h"
#include "xr/devices/XRManager.h"

#include <charconv>

namespace lumora {

namespace {

/// The angle in a name such as "hall_pan90".
float PanNamedIn(std::string_view id) {
    constexpr std::string_view mark = "_pan";
    for (size_t at = id.find(mark); at != id.npos; at = id.find(mark, at + 1))
        if (unsigned degrees;
            std::from_chars(id.data() + at + mark.size(), id.data() + id.size(), degrees).ec == std::errc())
            return float(degrees);
    return 0;
}

} // namespace

OverlayFilm& OverlayFilm::AddTo(MediaOverlay& overlay) {
    auto& film = overlay.GetObject().Add<OverlayFilm>();
    VideoPlayer& player = Object::Create("Player", overlay.GetObject()).Add<VideoPlayer>();
    film.player = player;
    film.loopMode = GetDictInt(overlay.options, "loop");
    film.screen = overlay.AddPicture("Film");
    film.AddSound();
    film.AddPoster();
    WaitingRing::AddTo(overlay.AddPicture("Wait"), player);
    film.AddBar();

    player.SetLoop(film.loopMode == 0);
    player.soundAlone = true;
    player.onReady.Add(film, [&film] {
        if (!film.player->HasPicture()) film.ShowBarAlone();
    });
    player.onFirstFrame.Add(film, [&film] { film.ShowFirstFrame(); });
    player.onFinished.Add(film, [&film] { film.Ended(); });
    player.onError.Add(film, [&film](const Failure& reason) { film.Failed(reason); });
    player.onStarted.Add(film, [&film] {
        if (film.poster) film.poster->GetObject().SetActive(false);
        film.Tell("Play");
    });
    overlay.onAddressChanged.Add(film, [&film] { film.MediaLoad(); });
    if (auto* devices = XRManager::Instance())
        devices->xrActiveStateChange.Add(film, [&film](bool) {
            // In a headset each eye sees its own half of the frame.
            if (!film.screen->GetObject().Children().empty()) film.ShowFirstFrame();
        });
    overlay.onClicked.Add(film, [&film] {
        if (film.Overlay().clickMode == 2) film.player->IsPlaying() ? film.Pause() : film.Play({.toggled = true});
        if (film.panel) film.panel->EnableCanvas();
    });
    overlay.onOpenWanted.Add(film, [&film](bool open) { open ? film.Play({}) : film.Pause(); });
    overlay.onPopped.Add(film, [&film](bool out) {
        if (film.loopMode < 0) out ? film.player->Play() : film.player->Pause();
        if (film.poster && !film.player->IsPlaying()) film.poster->GetObject().SetActive(!out);
        if (film.panel) out ? film.panel->EnableCanvas() : film.panel->DisableCanvas();
    });
    film.MediaLoad();
    return film;
}

bool OverlayFilm::HasMark(std::string_view mark) const { return ContainsIgnoringCase(Names(), mark); }

std::string OverlayFilm::Names() const {
    return fmt::format("{} {} {}", Overlay().options["id"], Overlay().options["skin_id"],
                       FileNameForUser(Overlay().Address().Text()));
}

void OverlayFilm::AddSound() {
    const Record& options = Overlay().options;
    auto& direction = GetObject().Add<DirectionalAudio>();
    direction.source = player->Sound();
    direction.audioLocation = Overlay().Plane().GetObject();
    direction.mode = GetDictInt(options, "mode");
    if (direction.mode >= 2 && Overlay().stand == MediaOverlay::Stand::Pinned)
        direction.source->SetPlace(direction.audioLocation.Get());
    direction.mutedByItems = false;
    direction.field.ReadArea(options);
    direction.SetLevels(GetDictFloat(options, "level", 1), GetDictFloat(options, "ambientlevel"));
    if (Overlay().IsIsolated()) DirectionalAudio::soloist = *this;
}

void OverlayFilm::AddPoster() {
    const std::string& address = Overlay().options["poster"];
    if (address.empty() || loopMode != -1) return;
    poster = Overlay().AddPicture("Poster").GetObject().Add<ImageView>();
    poster->SetCover(true).pointerTarget = false;
    poster->Load({TourState::Named(address)});
    AddMask(*poster);
}

void OverlayFilm::AddBar() {
    MediaOverlay& overlay = Overlay();
    bool opened = overlay.stand == MediaOverlay::Stand::Opened;
    if (!opened && !ContainsIgnoringCase(overlay.options["id"], "_player") && overlay.options["showcontrols"] != "1")
        return;
    panel = MediaControlPanel::Build(overlay.BarPlace(), *player, overlay.IsIsolated());
    panel->onClose.Add(overlay, [&overlay] { overlay.Close(); });
    overlay.Plane().onResized.Add(*this, [this] { FitBar(); });
    panel->onPlayOrdered.Add(*this, [this](bool) { pausedForOthers = false; });
    overlay.Describe(opened ? overlay.options["description"] : "");
    // A bar below the film covers nothing, so it stays. Without clicks it could not be opened again either.
    if (opened || overlay.clickMode == 0) panel->leavesAfter = 0;
}

void OverlayFilm::MediaLoad() {
    using Packing = VideoPlayer::AlphaPacking;
    Packing packing = HasMark("_alr") ? Packing::LeftRight : HasMark("_atb") ? Packing::TopBottom : Packing::None;
    OpenFilm(*player, Overlay().Address(), loopMode != -1, packing);
    Tell("Open");
}

void OverlayFilm::Tell(const char* what) const {
    EventManager::onVideoEvent(Overlay().Address().ForLog(), Overlay().options["id"], what,
                               float(player->CurrentTime()));
}

void OverlayFilm::ShowFirstFrame() {
    MediaOverlay& overlay = Overlay();
    glm::vec2 pixels = player->FrameSize();
    screen->GetObject().DestroyChildren();
    if (overlay.stand == MediaOverlay::Stand::Opened && (HasMark("_360") || HasMark("_180")))
        ShowAllAround();
    else
        ShowFlat(pixels);
    overlay.Shown(pixels * glm::vec2(1, GetDictFloat(overlay.options, "stretch", 1)));
    ShowBar();
}

void OverlayFilm::ShowBarAlone() {
    constexpr glm::vec2 line(1000, 1);
    Overlay().Shown(line);
    ShowBar();
}

void OverlayFilm::ShowBar() {
    if (!panel) return;
    FitBar();
    if (panel->leavesAfter == 0) panel->EnableCanvas();
}

void OverlayFilm::FitBar() {
    constexpr float narrowest = 480;
    panel->Get<Rectangle>()->SetSizeOffset({std::max(Overlay().Plane().Size().x, narrowest), FilmBar::height});
}

void OverlayFilm::ShowAllAround() {
    constexpr float radius = 50;
    const std::string& id = Overlay().options["id"];
    Overlay().Surround();
    if (!sphere) {
        // The film is level, however high its mark is, and its middle is where the viewer looks.
        glm::vec3 view = (Camera::Main() ? Camera::Main()->GetObject() : GetObject()).Forward();
        sphere = Object::Create("Sphere", GetObject());
        sphere->SetRotation(Euler(0, glm::degrees(std::atan2(view.x, view.z)) + PanNamedIn(id), 0));
        sphere->Add<PanoramaScreen>();
    }
    FilmLayout layout = FilmLayout::OfName(Names());
    if (HasMark("_360") && layout.projection == FilmLayout::Projection::HalfSphere)
        layout.projection = FilmLayout::Projection::Sphere;
    sphere->Get<PanoramaScreen>()->Show(*player, layout, radius);
}

void OverlayFilm::ShowFlat(glm::vec2& pixels) {
    glm::vec2 second(HasMark("_lr") ? 0.5f : 0, 0);
    if (second.x == 0 && HasMark("_tb")) second.y = 0.5f;
    pixels *= 1.0f - second;
    bool bothEyes = second != glm::vec2(0) && XRManager::vrActive;
    for (int eye = 0; eye <= int(bothEyes); eye++) {
        Object& object = Rectangle::Create(eye ? "Right" : "Left", *screen).Fill().GetObject();
        if (bothEyes) {
            auto& own = object.Add<Canvas>();
            own.OverrideSorting(true);
            own.sortingLayer = own.Outermost().sortingLayer;
            own.order = own.Outermost().order;
            object.SetLayer(eye ? Layer::RightEye : Layer::LeftEye);
        }
        auto& picture = object.Add<Picture>().SetTexture(player->GetTexture());
        // The left eye's half is the left or the upper one.
        picture.SetPart({eye ? glm::vec2(second.x, 0) : glm::vec2(0, second.y), 1.0f - second});
        picture.SetRadius(Overlay().stand == MediaOverlay::Stand::Pinned ? 0 : 12);
        picture.pointerTarget = Overlay().TakesClicks();
        AddMask(picture);
    }
}

void OverlayFilm::AddMask(Picture& picture) {
    const std::string& address = Overlay().options["maskimage"];
    if (address.empty()) return;
    picture.SetTint(Colour(1, 1, 1, 0));
    masks.push_back(
        AnimImageService::Load({TourState::Named(address)}, [picture = Ref(picture)](const ImageResult& mask) {
            if (!picture) return;
            picture->SetTint(Colour(1));
            if (!mask) return;
            auto material = std::make_shared<Material>("masked");
            material->Set("_AlphaTex", mask.texture);
            picture->SetMaterial(material);
        }));
}

void OverlayFilm::Ended() {
    if (loopMode == 0) return;
    if (++loopCounter < loopMode) return player->Play();
    loopCounter = 0;
    MediaOverlay& overlay = Overlay();
    Tell("End");
    if (overlay.IsIsolated()) return overlay.Close();
    if (loopMode < 0 || overlay.options["resetafterplay"] == "1") Stop();
    overlay.PopBack();
}

void OverlayFilm::Failed(const Failure& reason) {
    std::string name = FileNameForUser(Overlay().Address().Text());
    Overlay().Fail(LanguageTools::GetTranslation("Film/Failed", {}, {name, ReasonForUser(reason)}), reason);
}

void OverlayFilm::Update() {
    if (panel && Overlay().Hears(Key::Space)) panel->PlayOrPause();
    bool givesWay = StateManager::IsMenu() || (NodeState::mediaPlayingIsolated && !Overlay().IsIsolated());
    if (givesWay && player->IsPlaying()) {
        pausedForOthers = true;
        player->Pause();
    } else if (!givesWay && std::exchange(pausedForOthers, false)) {
        player->Play();
    }
    // Its time alone decides, so that a class sees the same, whichever devices have played the film themselves.
    if (poster && !player->IsPlaying() && player->ShownTime() && !Overlay().WaitsInPlace())
        poster->GetObject().SetActive(player->CurrentTime() == 0);
}

bool OverlayFilm::Play(const PlayRequest&) {
    player->Play();
    return true;
}

bool OverlayFilm::Pause() {
    pausedForOthers = false;
    player->Pause();
    return true;
}

bool OverlayFilm::Stop() {
    pausedForOthers = false;
    player->Stop();
    if (poster) poster->GetObject().SetActive(true);
    return true;
}

bool OverlayFilm::Mute(bool on) {
    player->Sound().SetMuted(MuteReason::User, on);
    return true;
}

bool OverlayFilm::SetVolume(float volume) {
    Get<DirectionalAudio>()->SetVolume(volume);
    return true;
}

bool OverlayFilm::SeekTo(double seconds, bool precise) {
    player->Seek(seconds, precise);
    return true;
}

bool OverlayFilm::Freeze(bool on) {
    player->SetRate(on ? 0 : 1);
    return true;
}

std::optional<MediaTime> OverlayFilm::Time() const {
    return MediaTime{player->CurrentTime(), player->Duration(), player->IsPlaying(), player->Loops(),
                     player->HasSlowLine()};
}

} // namespace lumora
