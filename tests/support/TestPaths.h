#pragma once

namespace lumora {

/// Where tests find the checkout's files. Only one object knows the folders, so that checkouts share the compiler's
/// cache.
struct TestPaths {
    static const char* const assets;
    /// tests/data
    static const char* const data;
    /// The library of the headset that tests move.
    static const char* const runtime;
};

} // namespace lumora
