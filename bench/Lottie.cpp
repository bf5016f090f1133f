/*
 * Compares the processor time that the main thread needs while a skin element plays an animation
 * with the time for merely uploading pictures of the same size. The benchmark prepares a folder
 * with the animation, the preferences and an off-screen display. PlayingAgainstUploading then
 * loads a skin with a single element, waits for its first picture and measures both kinds of
 * frames in turns.
 */
#include "BenchWorld.h"

#include "engine/base/KeyValueStore.h"
#include "engine/base/Workers.h"
#include "engine/graphics/Display.h"
#include "engine/ui/Interface.h"
#include "foundation/preferences/Preferences.h"
#include "images/ImageView.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinElement.h"
#include "skin/reading/SkinLoader.h"
#include "skin/types/SkinElementLottie.h"
#include "state/skin/SkinEvents.h"
#include "state/skin/SkinLoadState.h"
#include "state/tour/TourState.h"

#include <benchmark/benchmark.h>

#include <thread>
#include <unistd.h>

using namespace lumora;

namespace {

/// Twenty translucent layers on a turning disc.
std::string TurningDisc() {
    // An ellipse, since a circle would look the same at every angle. It turns once in 600 frames
    // at 600 frames a second, so a pause of 16 ms moves it by almost 10 frames or 6 degrees, and
    // each step can need a new picture.
    std::string shapes = R"({"ty":"el","s":{"a":0,"k":[600,400]},"p":{"a":0,"k":[0,0]}})";
    for (int i = 0; i < 20; i++) shapes += R"(,{"ty":"fl","c":{"a":0,"k":[1,0,0,1]},"o":{"a":0,"k":5}})";
    return R"({"v":"5.5.2","fr":600,"ip":0,"op":600,"w":700,"h":700,"layers":[{"ty":4,"ip":0,"op":600,"st":0,"ks":{)"
           R"("p":{"a":0,"k":[350,350]},"r":{"a":1,"k":[{"t":0,"s":[0],"e":[360],"i":{"x":1,"y":1},"o":{"x":0,"y":0}},)"
           R"({"t":600}]}},"shapes":[)" +
           shapes + "]}]}";
}

// This clock counts only the calling thread while it runs, so waiting and the work of other
// threads are left out. The nanoseconds may go backwards: from 1.9 to 2.1 seconds gives 1 - 0.8 =
// 0.2.
template <class F> double SecondsOfThisThread(F work) {
    timespec before, after;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &before);
    work();
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &after);
    return double(after.tv_sec - before.tv_sec) + double(after.tv_nsec - before.tv_nsec) * 1e-9;
}

/// The main thread's time for a frame with a new picture, compared with a frame that only uploads such a picture.
double PlayingAgainstUploading(const Path& folder) {
    BenchWorld bench;
    Pointers pointers;
    Interface interface;
    SkinGlobals::Build();
    // The skin comes from a string and names disc.json without a folder, so the paths are set
    // before it is loaded.
    TourState::SetTour(Address::OfTour("file://" + folder.string() + "/pano.xml"));
    SkinLoadState::skinPath = TourState::loadingXmlPath;
    SkinLoader::Load({.xml = "<skin><version>5</version><elements><element><id>disc</id><type>lottie</type>"
                             "<visible>1</visible><alpha>1</alpha><width>700</width><height>700</"
                             "height><lottiefile>disc.json</lottiefile>"
                             "</element></elements></skin>"});
    ImageView* view = nullptr;
    // The element, its view and the texture may appear in different frames. The loop steps the
    // world until all three are there, for at most 30 seconds.
    for (double began = Time::Real(); !view || !view->GetTexture(); bench.Step()) {
        if (Time::Real() - began > 30) throw std::runtime_error("the animation does not come");
        WaitForPosted(1.0 / 60);
        if (auto found = SkinGlobals::ElementsWithId("disc"); !found.empty())
            view = found[0]->GetObject().GetBelow<ImageView>();
    }

    // Before both kinds of frames there is a pause, and the picture was drawn in between by this same program.
    constexpr double pause = 0.016;
    auto& element = *view->GetObject().GetAbove<SkinElementLottie>();
    Texture& texture = *view->GetTexture();
    LottieAnimation::View drawing(TurningDisc());
    // The minimum counts, because other work can only add time. If playing brings no new picture
    // at all, its 1e9 remains and the ratio is far above the limit.
    double playing = 1e9, uploading = 1e9;
    // A step that still shows the former picture did not upload one and is not counted.
    auto play = [&] {
        WaitForPosted(pause);
        int former = element.FrameShown();
        double seconds = SecondsOfThisThread([&] { bench.Step(); });
        if (element.FrameShown() != former) playing = std::min(playing, seconds);
    };
    // The picture is requested at the size of the texture and fetched before the clock starts. The
    // step of the world is inside the measurement as it is in play, so the two differ only in what
    // the element does.
    auto upload = [&](int frame) {
        drawing.Ask(frame, {texture.Width(), texture.Height()});
        WaitForPosted(pause);
        const void* picture = drawing.Drawn();
        double seconds = SecondsOfThisThread([&] {
            bench.Step();
            if (picture) texture.UpdateRows(0, 0, texture.Height(), picture);
        });
        if (picture) uploading = std::min(uploading, seconds);
    };
    // In turns, because the machine may be busier at one time than at another.
    for (int turn = 0; turn < 20; turn++) {
        // Even turns play and odd ones upload. The element is off meanwhile, so that it does not
        // add work of its own.
        element.SetEnabled(turn % 2 == 0);
        for (int round = 0; round < 30; round++)
            if (element.Enabled())
                play();
            else
                upload(round);
    }
    SkinGlobals::ResetSkin();
    SkinLoadState::ResetSkin();
    return playing / uploading;
}

void LottiePlaying(benchmark::State& state) {
    // The process number keeps runs at the same time out of each other's folder.
    Path folder = std::filesystem::temp_directory_path() / fmt::format("lumora-lottie-{}", getpid());
    std::filesystem::create_directories(folder);
    WriteFile(folder / "disc.json", TurningDisc());
    Folders::SetData(folder);
    Preferences::Init();
    Display::Open({.offscreen = true, .width = 1280, .height = 720});
    for (auto _ : state) state.counters["ratio"] = PlayingAgainstUploading(folder);
    state.counters["limit"] = 1.1; // playing also requests the next picture
    Display::Close();
    // The store is closed before its folder is removed.
    KeyValueStore::Close();
    std::filesystem::remove_all(folder);
}
BENCHMARK(LottiePlaying)->Iterations(1);

} // namespace
