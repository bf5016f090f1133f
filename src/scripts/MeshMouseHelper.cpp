#include "scripts/MeshMouseHelper.h"

#include "scripts/VRScript.h"

namespace lumora {

void MeshMouseHelper::Run(const std::string& script) {
    if (!script.empty()) VRScript::ExecuteCommands(nullptr, script, 0, GetObject().Name());
}

} // namespace lumora
