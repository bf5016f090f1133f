#pragma once

#include "engine/scene/Component.h"

#include <string>
#include <string_view>

namespace lumora {

/// The log of all streaming to and from other devices. It is a file of its own, new in each run:
/// "VelaLog-broadcaster.log" on a headset, "VelaLog-receiver.log" elsewhere. The preference `debugLogging` says how
/// much is written. Without the component nothing is kept.
class VelaLogging : public Component, public Singleton<VelaLogging> {
public:
    /// A higher level lets more lines pass.
    enum class VelaLogLevel { Error, Message, Warning };

    // Any thread. The names of the class and the method may be left out.
    static void Log(std::string_view message, std::string_view className = {}, std::string_view methodName = {});
    /// Kept only at the highest level.
    static void Warning(std::string_view message, std::string_view className = {}, std::string_view methodName = {});
    /// Always kept, and also written to the program's own log.
    static void Error(std::string_view message, std::string_view className = {}, std::string_view methodName = {});

    void Awake() override;
    void OnPause(bool paused) override;
    void OnQuit() override;
    void OnDestroy() override;

private:
    static void Write(VelaLogLevel needed, const char* tag, std::string_view message, std::string_view className,
                      std::string_view methodName);
    static void WriteToFile(const std::string& line);
    static void OnDebugLoggingChanged(bool all);
    static void WriteBanner(const char* banner);
};

} // namespace lumora
