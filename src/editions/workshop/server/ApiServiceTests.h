#pragma once

#include "editions/workshop/server/IRuntimeTest.h"
#include "editions/workshop/server/MockTransport.h"

#include <string>

namespace lumora {

/// Tests a part of the program that talks to the edition's server. MockTransport gives the answers.
class ApiServiceTest : public IRuntimeTest {
protected:
    /// Replaces the whole server by this one endpoint.
    std::shared_ptr<MockEndpoint> Serve(std::string_view addressFragment, MockEndpoint endpoint);
    std::shared_ptr<MockEndpoint> Serve(std::string_view addressFragment, std::string answer);
};

/// Tests the configuration that the server gives to all devices.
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

/// Tests the tours that the server adds to the menu.
class ApiFeaturedToursTest : public ApiServiceTest {
public:
    Routine RunTests() override;

private:
    Routine FetchTours_PopulatesMenu();
    Routine CacheValid_NoRefetch();
};

/// Tests the reports of errors to the server.
class ApiErrorReportTest : public ApiServiceTest {
public:
    Routine RunTests() override;

private:
    Routine Submit_Success();
    Routine Submit_Failure_NoThrow();
};

} // namespace lumora
