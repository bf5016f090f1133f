#pragma once

namespace lumora {

/// What the edition's server and its other services need in the scene: nothing where it names none. After the dialogs.
void BuildServices();

} // namespace lumora
