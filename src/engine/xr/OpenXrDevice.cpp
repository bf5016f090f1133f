/*
 * Puts the throwing session code behind device calls that report failure by their return values.
 * Start makes the runtime in a worker job and passes the result to Open, which builds the session
 * from it. From then on the session pointer tells whether the headset is alive: the first
 * exception in a forwarded call drops it, and later calls give empty answers.
 */
#include "engine/xr/OpenXrDevice.h"

#include "engine/base/Log.h"
#include "engine/graphics/Display.h"
#include "engine/xr/openxr/OpenXrSession.h"

namespace lumora {

std::shared_ptr<OpenXrDevice> OpenXrDevice::Find(std::string programName) {
    if (OpenXrRuntime::Installed()) return std::make_shared<OpenXrDevice>(std::move(programName));
    Log::Info("[OpenXrDevice] No headset: this machine has no OpenXR runtime");
    return nullptr;
}

OpenXrDevice::OpenXrDevice(std::string programName) : programName(std::move(programName)) {}
OpenXrDevice::~OpenXrDevice() = default;

Pending<bool> OpenXrDevice::Start() {
    auto [started, giver] = Pending<bool>::Create();
    reaching = Workers::Run([name = programName](std::stop_token) { return std::make_shared<OpenXrRuntime>(name); });
    // The runtime is taken out of the answer: so it is freed with the session, or at once when there is none.
    reaching.Then([this, giver = giver](auto&) { giver.Give(Open(reaching.Take())); });
    return started;
}

bool OpenXrDevice::Open(Reached reached) {
    try {
        if (!reached) throw Failed(reached.error);
        // The name is copied first, because the next line moves the runtime into the session.
        name = (*reached)->headsetName;
        session = std::make_unique<OpenXrSession>(std::move(*reached));
        Log::Info("[OpenXrDevice] Headset: {}", name);
    } catch (const std::exception& error) {
        Log::Info("[OpenXrDevice] No headset: {}", error.what());
    }
    return session != nullptr;
}

void OpenXrDevice::Stop() {
    reaching = {};
    // Exit needs a live session, so it comes before the reset. If it throws, Call has already
    // dropped the session and the reset does nothing.
    Call(&OpenXrSession::Exit);
    session.reset();
    Display::SetPacedElsewhere(false);
}

// Result() makes the empty answer for each return type: false, 0, no pictures, a default state, or
// nothing for void.
template <class Result, class... Args>
Result OpenXrDevice::Call(Result (OpenXrSession::*method)(Args...), Args... arguments) {
    try {
        if (session) return (*session.*method)(arguments...);
    } catch (const std::exception& error) {
        Log::Info("[OpenXrDevice] The headset is gone: {}", error.what());
        session.reset();
    }
    return Result();
}

bool OpenXrDevice::BeginFrame() {
    Call(&OpenXrSession::BeginFrame);
    // Asked after the call, since a failure there has just dropped the session; the display then
    // paces the frames again.
    Display::SetPacedElsewhere(session && session->InFrame());
    return session != nullptr;
}

void OpenXrDevice::Recentre() { Call(&OpenXrSession::Recentre); }
HeadsetState OpenXrDevice::Read() { return Call(&OpenXrSession::Read); }
EyePictures OpenXrDevice::BeginPictures() { return Call(&OpenXrSession::BeginPictures); }
void OpenXrDevice::EndFrame() { Call(&OpenXrSession::EndFrame); }
bool OpenXrDevice::SetRefreshRate(float rate) { return Call(&OpenXrSession::SetRefreshRate, rate); }
float OpenXrDevice::RefreshRate() { return Call(&OpenXrSession::RefreshRate); }
void OpenXrDevice::SetRenderScale(float scale) { Call(&OpenXrSession::SetRenderScale, scale); }
bool OpenXrDevice::TracksHands() { return session && session->TracksHands(); }
bool OpenXrDevice::UseFoveation() { return Call(&OpenXrSession::UseFoveation); }

} // namespace lumora
