#include "scripts/MeshMouseHelper.h"

#include "engine/graphics/Collider.h"
#include "engine/ui/Graphic.h"
#include "scripts/VRScript.h"

namespace lumora {

void MeshMouseHelper::Start() {
    Object& object = GetObject();
    if (!object.GetBelow<Collider>(true) && !object.GetBelow<Graphic>(true)) object.Add<BoxCollider>();
}

void MeshMouseHelper::Run(const std::string& script) {
    if (!script.empty()) VRScript::ExecuteCommands(nullptr, script, 0, GetObject().Name());
}

} // namespace lumora
