#pragma once

#include <cstdint>

namespace lumora {

/// Tells whether some object has come below another one than before. Whoever looks up what stands above an object in
/// every frame can keep the answer as long as the version stays.
class Ancestry {
public:
    static uint64_t Version() { return version; }
    static void Changed() { version++; }

private:
    static inline uint64_t version = 1;
};

} // namespace lumora
