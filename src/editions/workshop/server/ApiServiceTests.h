#pragma once

#include "editions/workshop/server/IRuntimeTest.h"
#include "editions/workshop/server/MockTransport.h"

#include <string>

namespace lumora {

/// A part of the program that speaks with the edition's server, and gets its answers from MockTransport.
class ApiServiceTest : public IRuntimeTest {
protected:
    /// From now on there is nothing else of the server.
    std::shared_ptr<MockEndpoint> Serve(std::string_view addressFragment, MockEndpoint endpoint);
    std::shared_ptr<MockEndpoint> Serve(std::string_view addressFragment, std::string answer);
};

/// The configuration that the server has for all devices.
class ApiConfigTest : public ApiServiceTest {
public:
    Routine RunTests() override;

private:
    Routine FetchAndCache_RoundTrip();
    void ConfigVersion_HigherTriggersRefetch();
    void ConfigVersion_SameOrLower_NoRefetch();
    Routine Settings_AppliedFromConfig();
    Routine Settings_NullResets();
};

/// The tours that the server puts into the menu.
class ApiFeaturedToursTest : public ApiServiceTest {
public:
    Routine RunTests() override;

private:
    Routine FetchTours_PopulatesMenu();
    Routine CacheValid_NoRefetch();
};

/// Errors that the server is told of.
class ApiErrorReportTest : public ApiServiceTest {
public:
    Routine RunTests() override;

private:
    Routine Submit_Success();
    Routine Submit_Failure_NoThrow();
};

} // namespace lumora
