#pragma once

#include <glm/gtc/quaternion.hpp>

#include <array>
#include <atomic>
#include <cstdlib>
#include <string_view>

namespace lumora {

/// Data that a test and the test runtime share, also between processes: a file that both map, next to the one that
/// names the runtime. Coordinates are those of the runtime: metres above the floor, right-handed, -z is ahead.
struct HeadsetRoom {
    static constexpr const char* fileName = "room";

    struct Text {
        Text(std::string_view text = {}) { text.copy(letters, sizeof letters - 1); }
        Text(const char* text) : Text(std::string_view(text)) {}
        std::string_view View() const { return letters; }
        char letters[160]{};
    };
    struct Place {
        glm::vec3 position{0};
        glm::quat turn{1, 0, 0, 0};
        Place operator*(const Place& inner) const { return {position + turn * inner.position, turn * inner.turn}; }
        Place Inverse() const { return {glm::inverse(turn) * -position, glm::inverse(turn)}; }
    };
    /// Angles in degrees.
    static glm::quat Turned(float right, float up = 0) {
        return glm::angleAxis(glm::radians(-right), glm::vec3(0, 1, 0)) *
               glm::angleAxis(glm::radians(up), glm::vec3(1, 0, 0));
    }

    struct Controller {
        /// For example "khr/simple_controller". Empty: there is no controller.
        Text profile;
        bool tracked = true;
        Place aim;
        /// An input by its path below "input": `controller["trigger/value"].x = 1`.
        glm::vec2& operator[](std::string_view path) {
            for (auto& control : controls) {
                if (control.path.View().empty()) control.path = path;
                if (control.path.View() == path) return control.value;
            }
            std::abort();
        }
        struct Control {
            Text path;
            glm::vec2 value{0};
        };
        std::array<Control, 24> controls;
    };
    struct Hand {
        bool seen = false;
        /// From the wrist, the fingers point ahead and the palm faces down.
        Place wrist;
        /// Metres between the tips of thumb and index finger.
        float gap = 0.07f;
    };

    // Set by the test.
    bool connected = true;
    Text name = "Test headset";
    /// Extensions that the runtime does not offer; "stage" stands for that space.
    Text lacks;
    glm::ivec2 eyeSize{480, 520};
    /// If true, frames take as long as in a real headset.
    bool paced = false;
    /// A headset that is taken off shows nothing. One that sleeps also stops the session.
    bool worn = true, asleep = false, ownMenuOpen = false;
    /// `losing`: the runtime announces that the session is lost. `broken`: every call fails without warning.
    bool losing = false, broken = false;
    Place head{{0, 1.6f, 0}};
    bool knowsPlace = true, headButton = false;
    /// Counts how often the user has recentred with the headset's own button.
    int recentrings = 0;
    /// The left and the right controller.
    std::array<Controller, 2> controllers;
    std::array<Hand, 2> hands;
    /// If true, the next frame's pictures are kept.
    std::atomic<bool> picturesWanted = false;

    // Set by the runtime.
    std::atomic<bool> focused = false, instanceAlive = false, endedInOrder = false;
    /// The number of frames handed in, and how many of them were empty although pictures were wanted.
    std::atomic<int> frames = 0, emptyFrames = 0;
    /// The first call that broke a rule; empty if there was none.
    Text refusal;
    /// The left eye's pose for which the last frame was drawn.
    Place drawnFor;
    float refreshRate = 72;
    bool foveated = false;

    /// Asymmetric like real lenses, to find code that assumes a symmetric projection. In radians: left, right, up,
    /// down.
    static constexpr glm::vec4 angles[2] = {{-0.9f, 0.7f, 0.75f, -0.85f}, {-0.7f, 0.9f, 0.75f, -0.85f}};
    static constexpr int largest = 2048;
    glm::ivec2 pictureSize{0};
    /// The bottom row is first. Not initialised, so that the file needs no disk space until a picture is kept.
    uint8_t pictures[2][largest * largest * 4];
};

} // namespace lumora
