#pragma once

#include "editions/workshop/server/IRuntimeTest.h"

namespace lumora {

/// Requests and their signatures, as the edition's server works them out.
class ApiAuthVectorTest : public IRuntimeTest {
public:
    /// The key of all of them, as an edition has it.
    static constexpr const char* key = "000102030405060708090a0b0c0d0e0f101112131415161718191a1b1c1d1e1f";

    Routine RunTests() override;
};

} // namespace lumora
