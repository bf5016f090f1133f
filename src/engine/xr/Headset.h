#pragma once

#include "engine/base/Event.h"
#include "engine/base/Pending.h"
#include "engine/xr/HeadsetState.h"

#include <memory>

namespace lumora {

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
    /// Asked only while it runs.
    virtual HeadsetState Read() = 0;
};

/// The one headset, or its absence: then nothing starts, and every question is answered with none.
class Headset {
public:
    /// Puts itself into the world's Input and Render stages; ends with this.
    explicit Headset(std::shared_ptr<HeadsetDevice> device = nullptr);
    ~Headset();
    static Headset& Get();

    bool Available() const { return device != nullptr; }
    /// Empty without a device.
    std::string Name() const;

    /// Takes some frames; it runs afterwards unless it failed.
    void Start();
    bool Starting() const { return starting.has_value(); }
    bool Running() const { return running; }
    void Stop();
    void Recentre();

    const HeadsetState& State() const { return state; }
    /// From the head. An eye that the device does not place stands 0.0315 aside.
    Pose Eye(Side side) const;

    /// There are new poses: at the start of a frame, and again just before it is drawn.
    Event<> onPoses;
    Event<bool> onWorn;
    /// One was connected or seen, or is gone.
    Event<Side, bool> onController, onHand;

private:
    void BeginFrame();
    void BeforeRender();
    void Take(HeadsetState next);

    std::shared_ptr<HeadsetDevice> device;
    std::optional<Pending<bool>> starting;
    bool running = false;
    HeadsetState state;
    Subscription beginFrame, beforeRender;
};

} // namespace lumora
