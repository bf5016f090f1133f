#pragma once

#include "engine/base/Event.h"
#include "engine/base/Pending.h"
#include "engine/graphics/Texture.h"
#include "engine/xr/HeadsetState.h"

#include <memory>

namespace lumora {

/// The picture for a single eye in a frame.
struct EyePicture {
    std::shared_ptr<RenderTarget> target;
    /// The rectangle that the eye sees one metre ahead, in metres.
    Rect window;
};
using EyePictures = std::optional<PerSide<EyePicture>>;

/// The functions of a headset's own system.
class HeadsetDevice {
public:
    virtual ~HeadsetDevice() = default;
    virtual std::string Name() const = 0;
    /// False when the headset cannot start; the log says why.
    virtual Pending<bool> Start() = 0;
    virtual void Stop() = 0;
    /// Makes the viewer's present place and direction the middle and the front of the room.
    virtual void Recentre() = 0;

    // The calls of a frame, in their order: BeginFrame, Read, Read again, BeginPictures, EndFrame.
    /// Waits until the headset wants the next frame. False: the headset is gone; the log says why.
    virtual bool BeginFrame() { return true; }
    virtual HeadsetState Read() = 0;
    /// The pictures to draw into, for the eyes as they were read last. None while nobody would see them.
    virtual EyePictures BeginPictures() { return {}; }
    virtual void EndFrame() {}

    /// False: the device has no screens of its own, and the window shows its view.
    virtual bool HasScreens() const { return false; }
    virtual bool TracksHands() { return true; }
    /// Changes to this refresh rate; false when the device does not have it.
    virtual bool SetRefreshRate(float) { return false; }
    /// Pictures a second; 0 when the device does not tell.
    virtual float RefreshRate() { return 0; }
    /// The size of the pictures, relative to the size that the device advises.
    virtual void SetRenderScale(float) {}
    /// Makes the device draw the rim of its pictures a little coarser; false when it can't.
    virtual bool UseFoveation() { return false; }
};

/// The program's one headset, or its absence: then nothing starts, and every question is answered with none.
class Headset {
public:
    /// Works in the world's Input and Render stages for as long as this lives.
    explicit Headset(std::shared_ptr<HeadsetDevice> device = nullptr);
    ~Headset();
    static Headset& Get();

    bool Available() const { return device != nullptr; }
    /// Whether the headset has screens of its own once it runs, so that a user may be led into it.
    bool Real() const { return device && device->HasScreens(); }
    /// The device's name; empty without a device.
    std::string Name() const;

    /// Starts the headset. That takes some frames; afterwards the headset runs unless it has failed.
    void Start();
    bool Starting() const { return starting.has_value(); }
    bool Running() const { return running; }
    void Stop();
    /// The new poses hold when this returns.
    void Recentre();
    /// The running device, for its screens and their settings; null unless it runs.
    HeadsetDevice* Device() const { return running ? device.get() : nullptr; }
    bool HasScreens() const { return running && Real(); }

    const HeadsetState& State() const { return state; }
    /// The eye's pose as seen from the head. An eye that the device does not place stands 0.0315 to the side.
    Pose Eye(Side side) const;

    /// New poses were read: at the start of a frame, and again just before it is drawn.
    Event<> onPoses;
    /// Raised in every frame of a headset that has screens, after the last poses: the pictures that the eyes draw into.
    Event<const EyePictures&> onPictures;
    /// The headset has stopped by itself.
    Event<> onLost;
    Event<bool> onWorn;
    /// The room was centred on the viewer. The new poses hold.
    Event<> onCentred;
    /// A controller was connected, or a hand was seen, or it is gone.
    Event<Side, bool> onController, onHand;

private:
    void BeginFrame();
    void BeforeRender();
    void ReadPoses();
    void Take(HeadsetState next);
    void TellPoses();

    std::shared_ptr<HeadsetDevice> device;
    std::optional<Pending<bool>> starting;
    bool running = false;
    HeadsetState state;
    int toldCentrings = 0;
    Subscription beginFrame, beforeRender, afterRender;
};

} // namespace lumora
