/*
 * Fixes the tests' folders and the runtime library at compile time, from macros.
 */
#include "support/TestPaths.h"

namespace lumora {

const char* const TestPaths::assets = LUMORA_ASSETS;
const char* const TestPaths::data = LUMORA_TEST_DATA;
const char* const TestPaths::runtime = LUMORA_TEST_RUNTIME;

} // namespace lumora
