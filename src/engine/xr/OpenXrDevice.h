#pragma once

#include "engine/base/Workers.h"
#include "engine/xr/Headset.h"

namespace lumora {

class OpenXrRuntime;
class OpenXrSession;

/// A real headset, through the machine's OpenXR runtime. Whatever fails there ends its run with one line in the log.
class OpenXrDevice : public HeadsetDevice {
public:
    /// Null on a machine without a runtime. Start tells whether a headset is connected. The runtime shows the program's
    /// name to its user.
    static std::shared_ptr<OpenXrDevice> Find(std::string programName);
    explicit OpenXrDevice(std::string programName);
    ~OpenXrDevice() override;

    std::string Name() const override { return name; }
    Pending<bool> Start() override;
    void Stop() override;
    void Recentre() override;

    bool BeginFrame() override;
    HeadsetState Read() override;
    EyePictures BeginPictures() override;
    void EndFrame() override;

    bool HasScreens() const override { return true; }
    bool SetRefreshRate(float rate) override;
    float RefreshRate() override;
    void SetRenderScale(float scale) override;
    bool UseFoveation() override;
    bool TracksHands() override;

private:
    using Reached = JobResult<std::shared_ptr<OpenXrRuntime>>;
    bool Open(Reached reached);
    /// Calls the session. Without one, or when the call fails, the answer is an empty one.
    template <class Result, class... Args> Result Call(Result (OpenXrSession::*method)(Args...), Args... arguments);

    std::string programName, name;
    Pending<Reached> reaching;
    std::unique_ptr<OpenXrSession> session;
};

} // namespace lumora
