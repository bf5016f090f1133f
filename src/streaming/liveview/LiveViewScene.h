#pragma once

namespace lumora {

/// Makes this device's part of the live view: a guide's station can watch headsets, and every other device can be
/// watched. After the guided session; only where the edition allows it.
void BuildLiveView();

} // namespace lumora
