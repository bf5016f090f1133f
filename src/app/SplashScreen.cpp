/*
 * Shows a logo or a film while the program starts, then uncovers the scene behind it. Build makes
 * the picture, invisible at first; Start fills in the message and starts two routines. StartSplash
 * carries the sequence: wait, show, hold, fade out, Finish. CheckProgress watches over it and,
 * when it takes too long, sets flags in SplashController that release the waits of StartSplash, so
 * that a forced end takes the same path as a planned one.
 */
#include "app/SplashScreen.h"

#include "engine/base/Clock.h"
#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/SplashMessage.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/ports/StateManager.h"
#include "foundation/ports/ViewDistances.h"
#include "media/films/FilmFiles.h"
#include "ui/canvases/Fades.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/look/Look.h"

namespace lumora {

namespace {

constexpr float logoSize = 160, logoAbove = 50;
constexpr glm::vec2 barSize{200, 4};
/// In seconds: the longest time for the picture to fade in, the time for it to fade out, and how long after its planned
/// end the splash is ended by force.
constexpr float longestFadeIn = 3, fadeOut = 1, patience = 7;
/// In seconds: how long a film shows its first frame.
constexpr float beforeVideo = 0.5f;

const AppGraphics& Graphics() { return Customization::Get().appGraphics; }

// A brand without a picture of its own falls back on the general one. The result is a reference
// into the settings, not a copy.
const std::string& EditionPicture() {
    XRDeviceBrand brand = LumoraConfig::Get().buildForBrand;
    const std::string& own = brand == XRDeviceBrand::Standalone  ? Graphics().splashImageStandalone
                             : brand == XRDeviceBrand::Cardboard ? Graphics().splashImageCardboard
                                                                 : Graphics().splashImage;
    return own.empty() ? Graphics().splashImage : own;
}

std::string DeviceName() {
    switch (const LumoraConfig& config = LumoraConfig::Get(); config.buildForBrand) {
    case XRDeviceBrand::Standalone: return Upper(AppInfo::appPlatform);
    case XRDeviceBrand::Pico: return "PICO OPENXR";
    case XRDeviceBrand::PicoLegacy: return "PICO";
    case XRDeviceBrand::PicoG2: return "PICO G2";
    default: return Upper(NameOf(config.buildForBrand));
    }
}

// Without defaultSplashText, the text comes from the translations. Otherwise it depends on the
// viewer mode: version 2.1 for PicoLegacy reads "2.1 FOR PICO" outside the server and viewer
// modes.
std::string UsualText() {
    if (!Graphics().defaultSplashText) return LanguageTools::GetTranslation("Splash/Version");
    switch (LumoraConfig::Get().viewerMode) {
    case ViewerMode::Server: return Customization::Get().appSettings.appManagerName + " " + AppInfo::appVersion;
    case ViewerMode::Viewer: return "VIEWER " + AppInfo::appVersion;
    default: return AppInfo::appVersion + " FOR " + DeviceName();
    }
}

/// Adds the light of the logo, from just outside it to the edge of any screen.
void AddBeam(Rectangle& place) {
    // The hole is a circle of radius 84 around a logo whose half size is 80, so 4 units stay free
    // between logo and light. The beam fills 60 / 360, a sixth, of its ring.
    constexpr float reach = 4000, gap = 84, from = 10, width = 60;
    Rectangle& hole = Rectangle::Create("Hole", place, glm::vec2(2 * gap)).SetPosition({0, logoAbove});
    hole.GetObject().Add<Clip>().radius = gap;
    Ring& beam = Rectangle::Create("Beam", hole, glm::vec2(2 * reach)).GetObject().Add<Ring>();
    beam.SetStart(from).SetFill(width / 360).SetTint(Look::rise);
    beam.SetOutsideClip(true);
}

/// Adds a wall behind the picture, or a sphere that surrounds the viewer.
Rectangle& AddBackground(Rectangle& canvas) {
    // Wide enough to fill a headset's view too.
    if (!Graphics().useSplashSphere) return Rectangle::Create("Background", canvas, glm::vec2(20000));
    // The sphere is a canvas of its own, one step below the splash in order, and not a child of
    // it. Finish therefore has to destroy it separately.
    Rectangle& sphere = PanelCanvas::Create("SplashSphere", Look::ScreenOrder::Splash - 1);
    sphere.Get<PanelCanvas>()->LockToHead();
    return PanelCanvas::AddCover("Background", sphere);
}

} // namespace

SplashScreen& SplashScreen::Build() {
    Rectangle& canvas = PanelCanvas::Create("Splash", Look::ScreenOrder::Splash);
    auto& splash = canvas.GetObject().Add<SplashScreen>();
    Rectangle& background = AddBackground(canvas);
    Look::AddPlate(background, 0, Look::ink);
    splash.splashBackground = background.GetObject().Add<CanvasGroup>();

    // One group holds the still, the progress and the text, so a single alpha fades them together.
    // It starts at 0, and StartSplash raises it.
    Rectangle& place = Rectangle::Create("Picture", canvas);
    splash.splashCanvas = place.GetObject().Add<CanvasGroup>();
    splash.splashCanvas->alpha = 0;
    splash.BuildPicture(Rectangle::Create("Still", place));
    if (Graphics().showSplashProgressbar) splash.BuildProgress(place);
    if (Graphics().useSplashText) {
        splash.currentText = Look::AddText("Message", place, {}, Look::small, Look::mist, AlignX::Centre);
        splash.currentText->Place().Pin({0.5f, 0.5f}, {0, -270}, {1000, 20});
        // Further lines go downward, away from the progress.
        splash.currentText->SetAlignment(AlignX::Centre, AlignY::Top);
    }
    return splash;
}

void SplashScreen::BuildPicture(Rectangle& place) {
    TexturePtr own = LoadEditionPicture(EditionPicture());
    if (!own) AddBeam(place);
    Picture& logo = Look::AddLogo(place, logoSize);
    logo.Place().SetPosition({0, logoAbove});
    // The height stays at 160 and the width follows the picture's proportions: 1024 by 512 pixels
    // become 320 by 160.
    if (own) logo.SetTexture(own).Place().SetSizeOffset({logoSize * own->Width() / own->Height(), logoSize});
    TextStyle style{.size = 64, .weight = FontWeight::Bold, .lineHeight = 72};
    Label& name = Look::AddText("Name", place, Customization::Get().ProductName(), style, Look::white, AlignX::Centre);
    name.Place().Pin({0.5f, 0.5f}, {0, -86}, {1200, 72});
}

void SplashScreen::BuildProgress(Rectangle& place) {
    Rectangle& track = Rectangle::Create("Progress", place, barSize).SetPosition({0, -242});
    Look::AddPlate(track, barSize.y / 2, Look::rise);
    progress = Rectangle::Create("Part", track).Pin({0, 0.5f}, {0, 0}, {0, barSize.y});
    Look::AddPlate(*progress, barSize.y / 2, Customization::Get().colorSettings.mainColor);
}

void SplashScreen::Awake() { Claim(*this); }

void SplashScreen::Start() {
    // Set before the film is opened, since a failure to load it replaces this time with a fixed
    // one.
    timeToShowLogo = Graphics().splashScreenTime;
    if (Graphics().useSplashVideo) OpenVideo();
    // A splash with a fixed place in the world never follows the head.
    if (Graphics().lockSplashToVRWorld) Get<PanelCanvas>()->rotationFollow.deadzone = 360;
    // A stored message is shown first; without one, the empty text makes SetText choose the usual
    // text.
    SetText(KeyValueStore::Get().GetText("SplashMessage").value_or(""));
    SplashMessage::onChanged.Add(*this, [this](auto& text) { SetText(text); });
    StartRoutine(StartSplash());
    StartRoutine(CheckProgress());
}

void SplashScreen::OpenVideo() {
    splashVideoPlayer = GetObject().Add<VideoPlayer>();
    // The handlers are added before OpenFilm is called, so that neither an early first frame nor
    // an early error is missed.
    splashVideoPlayer->onFirstFrame.Add(*this, [this] { ShowVideo(); });
    splashVideoPlayer->onError.Add(*this, [this](const Failure& reason) {
        Log::Error("[SplashController StartSplash] Error loading splash video {}: {}", Graphics().splashVideoPath,
                   reason);
        // An error before the first frame ends the wait in StartSplash, which then shows the still
        // picture for this time instead.
        timeToShowLogo = 5;
        splashVideoPlayer = nullptr;
    });
    OpenFilm(*splashVideoPlayer,
             Address::OfProgram("file://" + (Folders::Assets() / Graphics().splashVideoPath).string()), false);
}

/// Shows the film instead of the picture: uncut, and as large as the view allows.
void SplashScreen::ShowVideo() {
    Object& place = splashCanvas->GetObject();
    place.Child("Still")->SetActive(false);
    // The smaller ratio decides, so nothing is cut off: a film of 1920 by 1200 in a view of 1600
    // by 900 gets min(0.83, 0.75) and becomes 1440 by 900.
    glm::vec2 size = splashVideoPlayer->FrameSize(), fits = Get<Rectangle>()->Size() / size;
    Object& film = Rectangle::Create("Film", place, size * std::min(fits.x, fits.y)).GetObject();
    film.Add<Picture>().SetTexture(splashVideoPlayer->GetTexture());
    film.SetSiblingIndex(0);
}

void SplashScreen::SetText(const std::string& text) {
    if (currentText) currentText->SetText(text.empty() ? UsualText() : text);
}

Routine SplashScreen::StartSplash() {
    SplashController::splashRunning = true;
    co_await NextFrame();
    // ForceEnd clears pauseSplash, so a pause that nobody lifts ends as well.
    co_await Until([] { return !SplashController::pauseSplash; });
    if (LumoraConfig::Get().skipSplashInEditor) {
        Finish();
        co_return;
    }

    // Goes on when the film has a frame to show, has failed, or is to be cut short. Without a film
    // there is nothing to wait for.
    co_await Until(
        [this] { return !splashVideoPlayer || splashVideoPlayer->ShownTime() || SplashController::exitSplash; });

    // The fade-out is part of the planned time: 5 seconds leave 4 here. With 1 second or less,
    // held is 0 and the loop below is skipped, so its division by held never meets a zero.
    float held = std::max(0.f, timeToShowLogo - fadeOut);
    if (splashVideoPlayer) {
        splashCanvas->alpha = 1;
        co_await Seconds(beforeVideo);
        // Asked again, because the error handler may have cleared the player during the pause.
        if (splashVideoPlayer) splashVideoPlayer->Play();
    } else {
        // However short the splash is, its picture is fully visible for a moment.
        splashCanvas->FadeTo(1, std::min(longestFadeIn, 0.75f * held));
        if (Graphics().useDefaultSplashAnimation)
            Tween::Scale(splashCanvas->GetObject(), glm::vec3(1.2f), {.seconds = timeToShowLogo});
    }
    for (double start = Time::Now(); Time::Now() - start < held && !SplashController::exitSplash;) {
        if (progress) progress->SetSizeOffset({barSize.x * (Time::Now() - start) / held, barSize.y});
        co_await NextFrame();
    }
    splashCanvas->FadeTo(0, fadeOut);
    co_await Seconds(fadeOut);
    Finish();
}

// The whole limit is patience plus the time to show: 7 + 5 = 12 seconds with the default. A pause
// counts towards it, and a film is checked earlier, after the first 7.
Routine SplashScreen::CheckProgress() {
    co_await Seconds(patience);
    if (splashVideoPlayer && !splashVideoPlayer->IsPlaying() && splashVideoPlayer->CurrentTime() == 0)
        ForceEnd("Splash video is not playing");
    co_await Seconds(timeToShowLogo);
    ForceEnd("Splash screen is not finished in time");
}

// Only sets the flags that StartSplash waits on; that routine then fades out and calls Finish.
// Once the splash has finished, a late check changes nothing.
void SplashScreen::ForceEnd(std::string_view reason) {
    if (SplashController::splashFinished) return;
    Log::Error("[SplashController CheckProgress] {}, forcing end", reason);
    SplashController::pauseSplash = false;
    SplashController::exitSplash = true;
}

void SplashScreen::Finish() {
    if (splashVideoPlayer) splashVideoPlayer->Close();
    ReorientRig(StateManager::IsMenu());
    SplashController::splashRunning = false;
    SplashController::splashFinished = true;
    // Things behind the splash can be used as soon as they are visible.
    for (auto& group : {splashCanvas, splashBackground}) group->blocksRays = false;
    // splashFinished and the event come at the start of this fade, splashAndFadeFinished at its
    // end, when nothing covers the view any more.
    splashBackground->FadeTo(0, LumoraConfig::Get().skipSplashInEditor ? 0 : fadeOut, [this] {
        // The background's parent is either the splash itself or the separate sphere canvas. The
        // sphere goes first, since the way to it leads through this component.
        if (Object* own = splashBackground->GetObject().Parent(); own != &GetObject()) own->Destroy();
        GetObject().Destroy();
        SplashController::splashAndFadeFinished = true;
    });
    Log::Info("[SplashController Update] Splash screen finished");
    SplashController::onSplashScreenFinished();
}

} // namespace lumora
