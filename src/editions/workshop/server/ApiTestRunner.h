#pragma once

#include "editions/workshop/SelfTest.h"
#include "editions/workshop/server/IRuntimeTest.h"
#include "foundation/edition/SettingsClass.h"

#include <concepts>

namespace lumora {

/// Tests the parts that talk to the edition's server, without a server. Logs one line for each check, and a summary.
/// Whatever the tests receive and store is removed afterwards.
class ApiTestRunner : public SelfTest, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(std::string, serverUrlV2, "", "the address that the server has for the tests; none: the edition's");

    void ReportPass(std::string_view testName);
    void ReportFail(std::string_view testName, std::string_view reason);
    /// Calls ReportPass or ReportFail.
    void Report(std::string_view testName, bool passes, std::string_view reasonIfNot);

protected:
    Routine RunTest() override;

private:
    Routine RunAllTests();
    template <std::derived_from<IRuntimeTest> T> Routine Run() {
        return Run(Object::Create(fmt::format("Test_{}", detail::ClassName<T>())).template Add<T>());
    }
    Routine Run(IRuntimeTest& test);
};

} // namespace lumora
