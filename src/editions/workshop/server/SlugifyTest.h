#pragma once

#include "editions/workshop/server/IRuntimeTest.h"

#include <string>

namespace lumora {

/// Names as the edition's server has them in its folders.
class SlugifyTest : public IRuntimeTest {
public:
    Routine RunTests() override;

private:
    void ExpectSlug(const std::string& input, const std::string& expected) const;
    void ExpectThrow(const std::string& input) const;
};

} // namespace lumora
