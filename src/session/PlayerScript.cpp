#include "session/PlayerScript.h"

namespace lumora {

PlayerScript::PlayerScript() {
    CmdSetVRActive.Does([this](bool on) { vrActive = on; });
    CmdSetVoiceId.Does([this](std::string name) { voiceId = std::move(name); });
    CmdSetController.Does([this](std::string name) { controllerName = std::move(name); });
    CmdSetControllerHide.Does([this](bool on) { controllerHide = on; });
    CmdMenuActive.Does([this](std::string page) { menuActive = std::move(page); });
    CmdJoin.Does([this](bool on) { isJoined = on; });
    CmdTourNodePanChange.Does([this](TourNodePan place) { tourNodePan = std::move(place); });
    CmdSetQuestionMode.Does([this](QuestionMode mode) { hasQuestion = mode != QuestionMode::None; });
    CmdSetGaze.Does([this](bool on) { usesGaze = on; });
}

} // namespace lumora
