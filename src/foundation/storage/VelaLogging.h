#pragma once

#include "engine/scene/Component.h"

#include <string>
#include <string_view>

namespace lumora {

/// The log of all that streams to other devices and from them. It has a file of its own, anew with each run:
/// "VelaLog-broadcaster.log" on a headset, "VelaLog-receiver.log" elsewhere. `bDebugLogging` says how much it takes in.
/// Without the component nothing is kept.
class VelaLogging : public Component, public Singleton<VelaLogging> {
public:
    /// In the order of how much passes.
    enum class VelaLogLevel { Error, Message, Warning };

    // Any thread. The class and the method that speak may be left out.
    static void Log(std::string_view message, std::string_view className = {}, std::string_view methodName = {});
    /// Kept only where all is to be known.
    static void Warning(std::string_view message, std::string_view className = {}, std::string_view methodName = {});
    /// Always kept, and told to the program's own log too.
    static void Error(std::string_view message, std::string_view className = {}, std::string_view methodName = {});

    void Awake() override;
    void OnPause(bool paused) override;
    void OnQuit() override;
    void OnDestroy() override;

private:
    static void Write(VelaLogLevel needed, const char* tag, std::string_view message, std::string_view className,
                      std::string_view methodName);
    static void WriteToFile(const std::string& line);
    static void OnDebugLoggingChanged(const std::string& value);
    static void WriteBanner(const char* banner);
};

} // namespace lumora
