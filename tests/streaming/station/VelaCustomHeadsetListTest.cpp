#include "streaming/station/VelaCustomHeadsetList.h"

#include "skin/SkinWorld.h"
#include "streaming/station/ManualHeadsetDialog.h"
#include "streaming/station/VelaConnectionManager.h"
#include "streaming/transport/VelaNetworkManager.h"
#include "ui/dialogs/DialogManager.h"

namespace lumora {
namespace {

using HeadsetList = SkinWorld;

TEST_F(HeadsetList, OpensBesideWhatASkinShowsAtTheLeftEdge) {
    DialogManager::Build();
    Object& object = Object::Create("Station");
    auto& discovery = object.Add<VelaHeadsetDiscovery>();
    auto& connection = object.Add<VelaConnectionManager>(object.Add<VelaNetworkManager>(), discovery);
    VelaCustomHeadsetList::Build(Canvas::CreateOnScreen("Tools"), connection, discovery,
                                 ManualHeadsetDialog::Build(discovery));
    Wear(Xml("places", "rectangle", "<backgroundenabled>1</backgroundenabled><width>200</width><height>720</height>"));
    EventManager::onTourExtrasLoaded("a", "");
    world.Run(0.5);
    Work("Tools/Headsets");
    world.Run(1);
    for (const char* path : {"Tools/Headsets", "Tools/HeadsetList"}) {
        auto corners = At(path).Get<Rectangle>()->WorldCorners();
        EXPECT_NEAR(corners[0].x, 208, 8) << path;
        EXPECT_GT(corners[0].y, 400) << path;
    }
}

} // namespace
} // namespace lumora
