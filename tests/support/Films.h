#pragma once

#include "engine/graphics/Renderer.h"
#include "engine/sound/SoundMixer.h"
#include "engine/video/VideoPlayer.h"
#include "support/TestPaths.h"
#include "support/TestWorld.h"

#include <gtest/gtest.h>

#include <thread>

namespace lumora {

/// A film in tests/data/films. The script `make` there says what each one shows.
inline Path TestFilm(std::string_view name) { return Path(TestPaths::data) / "films" / name; }

/// The colours of the seconds of "seconds.mp4".
inline constexpr glm::ivec3 filmSeconds[] = {{255, 0, 0}, {0, 255, 0}, {0, 0, 255}, {255, 255, 255}};

inline Image FrameOf(const VideoPlayer& player) {
    RenderTarget target(player.FrameSize().x, player.FrameSize().y, false);
    Material copy("unlit");
    Renderer::Blit(player.GetTexture(), target, copy);
    return target.Read();
}

/// Runs frames in which no time passes until the condition holds. So a film's threads are never late, however busy the
/// machine is.
inline bool StandUntil(TestWorld& world, const std::function<bool()>& condition) {
    auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (!condition()) {
        if (std::chrono::steady_clock::now() > end) return false;
        std::this_thread::sleep_for(std::chrono::microseconds(200));
        world.Step(0);
    }
    return true;
}

/// Whether the player shows the right frame for its time.
inline bool IsUpToDate(const VideoPlayer& player, double frameRate = 25) {
    auto shown = player.ShownTime();
    return shown && std::abs(player.CurrentTime() - *shown) < 1 / frameRate + 0.003;
}

/// Whether the player has read enough for the next frames, so that it need not wait.
inline bool HasReadAhead(const VideoPlayer& player) {
    double needed = std::min(player.CurrentTime() + 0.5, player.Loops() ? 1e9 : player.Duration() - 0.001);
    return player.IsReady() && player.Buffered().back().second >= needed;
}

/// Plays a film for this time and makes sure that every frame comes on time.
inline void Watch(TestWorld& world, const VideoPlayer& player, double seconds, double frameRate = 25) {
    for (int step = 0; step < std::lround(seconds * 60); step++) {
        ASSERT_TRUE(StandUntil(
            world, [&] { return !player.IsOpen() || (IsUpToDate(player, frameRate) && HasReadAhead(player)); }));
        world.Step();
    }
}

} // namespace lumora
