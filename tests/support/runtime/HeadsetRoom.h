#pragma once

#include <glm/gtc/quaternion.hpp>

#include <array>
#include <atomic>
#include <cstdlib>
#include <string_view>

namespace lumora {

/// What a test and the test runtime share, also between processes: a file that both map, beside the one that names the
/// runtime. Its space is the runtime's: metres above the floor, right-handed, and -z is ahead.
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
    /// Degrees.
    static glm::quat Turned(float right, float up = 0) {
        return glm::angleAxis(glm::radians(-right), glm::vec3(0, 1, 0)) *
               glm::angleAxis(glm::radians(up), glm::vec3(1, 0, 0));
    }

    struct Controller {
        /// "khr/simple_controller"; empty: there is none.
        Text profile;
        bool tracked = true;
        Place aim;
        /// By its path below "input": `controller["trigger/value"].x = 1`.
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
        /// The fingers point ahead from it, and the palm is down.
        Place wrist;
        /// Metres between the tips of thumb and index finger.
        float gap = 0.07f;
    };

    // What the test wants.
    bool connected = true;
    Text name = "Test headset";
    /// Extensions that the runtime does not offer, or "stage".
    Text lacks;
    glm::ivec2 eyeSize{480, 520};
    /// Frames take their time, as in a headset.
    bool paced = false;
    /// Taken off, it shows nothing; asleep, it stops the session too.
    bool worn = true, asleep = false, ownMenuOpen = false;
    /// The runtime says that it loses the session; or every call fails without warning.
    bool losing = false, broken = false;
    Place head{{0, 1.6f, 0}};
    bool knowsPlace = true, headButton = false;
    /// Counts how often its user has recentred by the headset's own means.
    int recentrings = 0;
    /// Left, right.
    std::array<Controller, 2> controllers;
    std::array<Hand, 2> hands;
    /// The next frame that is drawn is kept.
    std::atomic<bool> picturesWanted = false;

    // What the runtime has seen.
    std::atomic<bool> focused = false, instanceAlive = false, endedInOrder = false;
    /// Handed in; and those of them that held nothing, though it was wanted.
    std::atomic<int> frames = 0, emptyFrames = 0;
    /// The first call that the rules forbid; empty while all is well.
    Text refusal;
    /// The left eye that the last frame was drawn for.
    Place drawnFor;
    float refreshRate = 72;
    bool foveated = false;

    /// Lopsided like real lenses, so that a symmetric projection shows. Radians: left, right, up, down.
    static constexpr glm::vec4 angles[2] = {{-0.9f, 0.7f, 0.75f, -0.85f}, {-0.7f, 0.9f, 0.75f, -0.85f}};
    static constexpr int largest = 2048;
    glm::ivec2 pictureSize{0};
    /// Bottom row first. Not initialised: the file has holes here until a picture is kept.
    uint8_t pictures[2][largest * largest * 4];
};

} // namespace lumora
