#pragma once

#include "editions/workshop/SelfTest.h"
#include "foundation/edition/SettingsClass.h"
#include "services/diagnostics/ProbeText.h"

#include <memory>
#include <string>

namespace lumora {

/// Downloads a file in two ways and logs how long each took: first as the program downloads everything, then five
/// seconds later with a plain client. The results are also added to "testlog.txt" in the self-tests' folder.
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
