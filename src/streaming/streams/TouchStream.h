#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"
#include "engine/scene/Input.h"
#include "foundation/edition/SettingsClass.h"

#include <array>
#include <string>
#include <vector>

namespace lumora {

/// Sends the touches on this device's screen to the other end of the stream link.
class TouchEncoder : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(int, label, 9001, "of the stream; the same at the other end");

    Event<const std::string&> onDataByteReadyEvent;
    static std::string Write(int label, glm::ivec2 screen, const std::vector<Touch>& touches);

    void Start() override;
    void Update() override;

private:
    bool detectedTouch = false;
};

/// Reports the touches that a TouchEncoder sends.
class TouchDecoder : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    using Touches = std::vector<Touch>;

    SETTING(int, label, 9001, "of the stream; the same at the other end");
    SETTING(std::vector<Ref<Object>>, marks, {},
            "parts of a canvas, one for each finger: it stands in its parent as the finger does on the other screen");

    /// Takes any datagram. Those of the stream link are received without this call.
    void ProcessTouchesData(const std::string& datagram);
    /// The touches in pixels of the other screen, and scaled to this one.
    Event<const Touches&> onTouchUpdatedEvent, onScaledTouchUpdatedEvent;

    void Start() override;

private:
    void ShowMarks(const Touches& touches, glm::vec2 screen);
    std::array<Touch, 10> slots;
};

} // namespace lumora
