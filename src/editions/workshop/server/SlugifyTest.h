#pragma once

#include "editions/workshop/server/IRuntimeTest.h"

#include <string>

namespace lumora {

/// Tests the conversion of names into the folder names of the edition's server.
class SlugifyTest : public IRuntimeTest {
public:
    Routine RunTests() override;

private:
    void ExpectSlug(const std::string& input, const std::string& expected) const;
    void ExpectThrow(const std::string& input) const;
};

} // namespace lumora
