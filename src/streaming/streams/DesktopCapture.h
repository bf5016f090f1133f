#pragma once

#include "engine/graphics/Texture.h"
#include "engine/scene/Component.h"
#include "streaming/codecs/CodecWorker.h"
#include "streaming/codecs/DesktopReader.h"

namespace lumora {

/// The newest picture of a monitor. Pictures are taken only on request.
class VelaDesktop {
public:
    explicit VelaDesktop(int displayIndex) : displayIndex(displayIndex) {}

    /// Takes effect for the next pictures.
    void ShowCursor(bool on);
    /// Requests another picture.
    void RequestUpdate();
    /// Null before the first picture.
    const TexturePtr& GetTextureFrameReady() const { return texture; }

private:
    /// On the worker's thread.
    Image Capture(bool withCursor);
    void Take(const Image& picture);

    int displayIndex;
    bool showCursor = false;
    TexturePtr texture;
    /// Used only by the worker.
    std::optional<DesktopReader> reader;
    std::optional<CodecWorker<bool /*showCursor*/, Image>> worker;
};

/// The monitors of this machine, for components that stream them.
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
