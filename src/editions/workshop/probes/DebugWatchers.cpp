#include "editions/workshop/probes/DebugWatchers.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/graphics/Camera.h"
#include "engine/pointers/Pointers.h"
#include "engine/scene/World.h"
#include "engine/ui/Graphic.h"
#include "foundation/edition/LumoraConfig.h"
#include "state/tour/NodeState.h"

#include <set>

namespace lumora {

// DebugMedia

void DebugMedia::Awake() {
    if (!LumoraConfig::Get().useDebugX) return SetEnabled(false);
    FindPlayer();
}

/// The component that plays the film may add the player only when it starts.
void DebugMedia::FindPlayer() {
    player = Get<VideoPlayer>();
    if (!player) return;
    autoStart = player->IsPlaying();
    loop = player->Loops();
    Log::Info("[DebugMedia] AutoStart: {} Loop: {}", YesOrNo(autoStart), YesOrNo(loop));
}

void DebugMedia::Update() {
    if (!player) return FindPlayer();
    // Before the player is ready, IsPlaying() tells whether it will start by itself.
    bool starts = player->IsOpen() && !player->IsReady() ? player->IsPlaying() : autoStart;
    if (std::exchange(autoStart, starts) != starts) Log::Info("[DebugMedia] AutoStart changed: {}", YesOrNo(starts));
    bool loops = player->Loops();
    if (std::exchange(loop, loops) != loops) Log::Info("[DebugMedia] Loop changed: {}", YesOrNo(loops));
    if (player->IsPlaying() || player->CurrentTime() <= currentTime) return;
    currentTime = player->CurrentTime();
    Log::Info("[DebugMedia] Current time: {}", currentTime);
}

// DebugPosition

void DebugPosition::Update() {
    glm::vec3 position = GetObject().Position(), way = position - lastPosition;
    if (glm::dot(way, way) < 1e-10f) return;
    lastPosition = position;
    Log::Info("X [DebugPosition Update] New position for {}: {}", GetObject().Name(), VectorText(position));
    if (reportObjectsInRange) ReportObjectsInRange();
}

void DebugPosition::ReportObjectsInRange() const {
    std::set<const Object*> seen;
    for (auto* picture : World::Get().All<Picture>()) seen.insert(&picture->GetObject());
    for (auto* model : World::Get().All<MeshRenderer>()) seen.insert(&model->GetObject());
    std::vector<std::string> names;
    for (const Object* object : seen)
        if (float distance = glm::distance(object->Position(), lastPosition); distance <= range)
            names.push_back(fmt::format("{}({:.2f}) ", object->Name(), distance));
    Log::Info("X [DebugPosition ReportObjectsInRange] {}", Join(names, ", "));
}

// DebugRotations

static std::string AnglesText(const Ref<Object>& object) {
    if (!object) return "-";
    glm::vec3 angles = EulerAngles(object->Rotation());
    return fmt::format("{:05.1f}/{:05.1f}/{:05.1f}", angles.x, angles.y, angles.z);
}

void DebugRotations::OnEnable() {
    text = std::make_unique<ProbeText>(GetObject());
    if (Camera* camera = Camera::Main()) rigObject = camera->GetObject();
    trackObject = World::Get().Find("CameraOffset");
}

void DebugRotations::Update() {
    std::string lines = fmt::format("Camera {}\nTracking {}\nLeft eye {}\n", AnglesText(rigObject),
                                    AnglesText(trackObject), AnglesText(leftObject));
    if (pointerObject)
        lines += fmt::format("Pointer at {}\nPointer {}\n", VectorText(pointerObject->Position()),
                             AnglesText(pointerObject));
    Object* selected = Pointers::Get().Selected();
    lines +=
        fmt::format("Scene pan {:.1f}\nSelected {}", NodeState::currentRigPanTour, selected ? selected->Name() : "-");
    text->Show(lines);
}

} // namespace lumora
