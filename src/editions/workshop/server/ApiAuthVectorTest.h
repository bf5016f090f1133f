#pragma once

#include "editions/workshop/server/IRuntimeTest.h"

namespace lumora {

/// Checks request signatures against examples that the edition's server has computed.
class ApiAuthVectorTest : public IRuntimeTest {
public:
    /// The key of all examples, in the form that editions use.
    static constexpr const char* key = "000102030405060708090a0b0c0d0e0f101112131415161718191a1b1c1d1e1f";

    Routine RunTests() override;
};

} // namespace lumora
