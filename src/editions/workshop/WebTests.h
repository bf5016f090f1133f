#pragma once

#include "editions/workshop/SelfTest.h"
#include "foundation/edition/SettingsClass.h"
#include "services/diagnostics/ProbeText.h"

#include <memory>
#include <string>

namespace lumora {

/// Fetches a file in two ways and tells how long each took: as the program fetches everything, and five seconds later
/// by a plain client without its set-up. What it tells is also added to "testlog.txt" in the self-tests' folder.
class WebTests : public SelfTest, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    SETTING(std::string, xmlUrl, "tours.xml", "a web address, or a file in the edition's folder \"web\"");

protected:
    Routine RunTest() override;

private:
    Routine GetDataXmlGet(std::string serverUrl);
    Routine GetDataXmlAsync(std::string serverUrl);
    void OnClientDataError(std::string_view error, std::string_view serverUrl);
    void WriteLog(std::string message);
    std::unique_ptr<ProbeText> logTxt;
};

} // namespace lumora
