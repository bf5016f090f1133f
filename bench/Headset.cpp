#include "BenchPlayer.h"
#include "engine/graphics/Display.h"
#include "support/TestHeadset.h"
#include "tour/TourManager.h"
#include "xr/devices/XRManager.h"

#include <GLES3/gl3.h>

using namespace lumora;

namespace {

/// The whole program in the sample's hall: in a headset on the test runtime and, alternately, in a window with the size
/// and the angles of the headset's left eye. The headset's mirror is small, because without a graphics card it would
/// cost as much as a third eye.
struct HeadsetTrial {
    std::vector<double> twoEyes, oneEye;
    int framesWhileLoading = 0, handedInWhileLoading = 0;

    static const HeadsetTrial& Get() {
        static HeadsetTrial trial;
        return trial;
    }

private:
    static constexpr glm::ivec2 eyeSize{1440, 1584};

    HeadsetTrial() {
        TestHeadset headset;
        headset.room.eyeSize = eyeSize;
        BenchPlayer player;
        ToggleView();
        OpenHall(headset.room);
        for (int round = 0; round < 3; round++) {
            Display::Resize(160, 90);
            Measure(twoEyes);
            Rect window = XRManager::The().rig.left->Window();
            ToggleView();
            Display::Resize(eyeSize.x, eyeSize.y);
            headset.room.connected = false;
            XRManager::The().StartXR();
            FramesUntil([] { return XRManager::vrActive; });
            XRManager::The().rig.left->SetWindow(window);
            Measure(oneEye);
            ToggleView();
            headset.room.connected = true;
            ToggleView();
        }
    }

    static void ToggleView() {
        XRManager::The().ToggleVR();
        FramesUntil([] { return !XRManager::The().InitInProgress(); });
    }

    void OpenHall(const HeadsetRoom& room) {
        FramesUntil([&] { return room.focused.load(); });
        int before = room.frames - room.emptyFrames;
        TourManager::The().OpenPanorama("node7");
        framesWhileLoading = int(FramesUntil([] {
                                     return NodeState::currentNodeId == "node7" && NodeState::extrasLoaded &&
                                            StateManager::fadeState == FadeState::Visible;
                                 }).size());
        handedInWhileLoading = room.frames - room.emptyFrames - before;
    }

    static void Measure(std::vector<double>& seconds) {
        constexpr int settling = 10, counted = 30;
        Subscription drawn = World::Get().At(Stage::EndOfFrame, glFinish);
        auto frames = FramesUntil([left = settling + counted]() mutable { return left-- == 0; });
        seconds.insert(seconds.end(), frames.begin() + settling, frames.end());
    }
};

void HeadsetTwoEyes(benchmark::State& state) {
    Judge<HeadsetTrial>(state, 2.1, [](auto& trial) { return Median(trial.twoEyes) / Median(trial.oneEye); });
}
BENCHMARK(HeadsetTwoEyes)->Iterations(1);

/// The number of scene steps for each frame that is handed in with pictures.
void HeadsetWhileLoading(benchmark::State& state) {
    Judge<HeadsetTrial>(state, 1,
                        [](auto& trial) { return double(trial.framesWhileLoading) / trial.handedInWhileLoading; });
}
BENCHMARK(HeadsetWhileLoading)->Iterations(1);

} // namespace
