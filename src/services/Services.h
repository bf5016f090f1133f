#pragma once

namespace lumora {

/// Adds the parts that the edition's server and other services need to the scene; nothing when the edition names none.
/// Call this after the dialogs are made.
void BuildServices();

} // namespace lumora
