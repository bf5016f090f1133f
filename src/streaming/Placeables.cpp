#include "streaming/Placeables.h"

#include "foundation/edition/Placement.h"
#include "streaming/liveview/DesktopCapture.h"
#include "streaming/liveview/MicEncoder.h"
#include "streaming/liveview/PointCloudStream.h"
#include "streaming/liveview/TextureEncoder.h"

namespace lumora {

void AddStreamingPlaceables() {
    Placement::Add<TextureEncoder>("streams a picture to those who watch this device");
    Placement::Add<MicEncoder>("streams the microphone to those who watch this device");
    Placement::Add<VelaPCStreamEncoder>("streams what the camera sees as a cloud of points");
    Placement::Add<VelaPCStreamDecoder>("shows such a cloud, sent by the device that is watched");
    Placement::Add<VelaDesktopManager>("has pictures of this machine's monitors for whoever asks");
}

} // namespace lumora
