#pragma once

#include "engine/base/Event.h"
#include "engine/base/Pending.h"
#include "engine/graphics/Texture.h"
#include "engine/xr/HeadsetState.h"

#include <memory>

namespace lumora {

/// What one eye is shown in a frame.
struct EyePicture {
    std::shared_ptr<RenderTarget> target;
    /// What it sees one metre ahead, in metres.
    Rect window;
};
using EyePictures = std::optional<PerSide<EyePicture>>;

/// What a headset's own system can do for us.
class HeadsetDevice {
public:
    virtual ~HeadsetDevice() = default;
    virtual std::string Name() const = 0;
    /// False when it cannot start; the log says why.
    virtual Pending<bool> Start() = 0;
    virtual void Stop() = 0;
    /// Where the viewer is and looks now becomes the middle and the front of the room.
    virtual void Recentre() = 0;

    // A frame, while it runs: BeginFrame, Read, Read again, BeginPictures, EndFrame.
    /// Waits until the headset wants the next one. False: it is gone; the log says why.
    virtual bool BeginFrame() { return true; }
    virtual HeadsetState Read() = 0;
    /// For the eyes as they were read last. None while nobody would see them.
    virtual EyePictures BeginPictures() { return {}; }
    virtual void EndFrame() {}

    /// False: the window shows what it sees.
    virtual bool HasScreens() const { return false; }
    virtual bool TracksHands() { return true; }
    /// Whether it has such a rate, and goes over to it.
    virtual bool SetRefreshRate(float) { return false; }
    /// Pictures a second; 0: it does not tell.
    virtual float RefreshRate() { return 0; }
    /// The size of its pictures, against what it advises.
    virtual void SetRenderScale(float) {}
    /// Whether it draws the rim of its pictures a little coarser from now on.
    virtual bool UseFoveation() { return false; }
};

/// The one headset, or its absence: then nothing starts, and every question is answered with none.
class Headset {
public:
    /// Puts itself into the world's Input and Render stages; ends with this.
    explicit Headset(std::shared_ptr<HeadsetDevice> device = nullptr);
    ~Headset();
    static Headset& Get();

    bool Available() const { return device != nullptr; }
    /// It has screens of its own, once it runs: a user may be led into it.
    bool Real() const { return device && device->HasScreens(); }
    /// Empty without a device.
    std::string Name() const;

    /// Takes some frames; it runs afterwards unless it failed.
    void Start();
    bool Starting() const { return starting.has_value(); }
    bool Running() const { return running; }
    void Stop();
    /// The poses are new when it returns.
    void Recentre();
    /// For its screens and their settings; null unless it runs.
    HeadsetDevice* Device() const { return running ? device.get() : nullptr; }
    bool HasScreens() const { return running && Real(); }

    const HeadsetState& State() const { return state; }
    /// From the head. An eye that the device does not place stands 0.0315 aside.
    Pose Eye(Side side) const;

    /// There are new poses: at the start of a frame, and again just before it is drawn.
    Event<> onPoses;
    /// In each frame of one that has screens, after the last poses: what the eyes are to draw into.
    Event<const EyePictures&> onPictures;
    /// It has stopped by itself.
    Event<> onLost;
    Event<bool> onWorn;
    /// One was connected or seen, or is gone.
    Event<Side, bool> onController, onHand;

private:
    void BeginFrame();
    void BeforeRender();
    void ReadPoses();
    void Take(HeadsetState next);

    std::shared_ptr<HeadsetDevice> device;
    std::optional<Pending<bool>> starting;
    bool running = false;
    HeadsetState state;
    Subscription beginFrame, beforeRender, afterRender;
};

} // namespace lumora
