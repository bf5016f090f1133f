#pragma once

#include "engine/graphics/Texture.h"
#include "engine/scene/Component.h"
#include "streaming/codecs/CodecWorker.h"
#include "streaming/codecs/DesktopReader.h"

namespace lumora {

/// The newest picture of one monitor. It is taken only for those who ask.
class VelaDesktop {
public:
    explicit VelaDesktop(int displayIndex) : displayIndex(displayIndex) {}

    /// For the pictures from now on.
    void ShowCursor(bool on);
    /// Asks for one more picture.
    void RequestUpdate();
    /// Null before the first one.
    const TexturePtr& GetTextureFrameReady() const { return texture; }
    /// Where the monitor stands on the desktop, in pixels from the upper left.
    glm::ivec2 GetFrameOrigin() const { return origin; }

private:
    struct Frame {
        Image picture;
        glm::ivec2 origin;
    };
    /// On the worker's thread.
    Frame Capture(bool withCursor);
    void Take(const Frame& frame);

    int displayIndex;
    bool showCursor = false;
    TexturePtr texture;
    glm::ivec2 origin{0};
    /// The worker's.
    std::optional<DesktopReader> reader;
    std::optional<CodecWorker<bool /*showCursor*/, Frame>> worker;
};

/// The monitors of this machine, for whoever streams them.
class VelaDesktopManager : public Component, public Singleton<VelaDesktopManager> {
public:
    int GetMonitorCount() const { return int(desktops.size()); }
    /// Null for a monitor that isn't there.
    VelaDesktop* GetDesktop(int displayIndex) const;

    void Awake() override { Claim(*this); }
    void OnEnable() override;
    void OnDisable() override;

private:
    std::vector<std::unique_ptr<VelaDesktop>> desktops;
    Pending<JobResult<int>> counting;
};

} // namespace lumora
