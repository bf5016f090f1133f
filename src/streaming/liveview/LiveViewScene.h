#pragma once

namespace lumora {

/// Makes this device's part of the live view: a guide's station can watch headsets, and every other device can be
/// watched. Call this after the guided session is made; only if the edition allows it.
void BuildLiveView();

} // namespace lumora
