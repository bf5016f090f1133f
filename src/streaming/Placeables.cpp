#include "streaming/Placeables.h"

#include "foundation/edition/Placement.h"
#include "streaming/liveview/HeadsetDiagnostics.h"
#include "streaming/liveview/LiveViewOptions.h"
#include "streaming/streams/DesktopCapture.h"
#include "streaming/streams/MicEncoder.h"
#include "streaming/streams/PointCloudStream.h"
#include "streaming/streams/StreamScreen.h"
#include "streaming/streams/TextureEncoder.h"
#include "streaming/streams/TouchStream.h"
#include "streaming/transport/LargeFileDecoder.h"
#include "streaming/transport/LargeFileEncoder.h"
#include "streaming/transport/NetworkActionClient.h"
#include "streaming/transport/NetworkActionServer.h"
#include "streaming/transport/NetworkDiscovery.h"
#include "streaming/transport/VelaDataStreamComponent.h"
#include "streaming/transport/VelaNetworkTransformView.h"
#include "streaming/transport/VelaWebSocketManager.h"

namespace lumora {

void AddStreamingPlaceables() {
    Placement::Add<HeadsetDiagnostics>("shows on a headset who watches it, and what it sends them");
    Placement::Add<LinkStatus>("shows who is connected over the stream link");
    Placement::Add<LiveViewOptions>("other ways for the live view to reach those who watch");
    Placement::Add<TextureEncoder>("streams a picture to those who watch this device");
    Placement::Add<MicEncoder>("streams the microphone to those who watch this device");
    Placement::Add<StreamScreen>("shows and plays what those send who are connected to this device");
    Placement::Add<VelaPCStreamEncoder>("streams what the camera sees as a cloud of points");
    Placement::Add<VelaPCStreamDecoder>("shows such a cloud, sent by the device that is watched");
    Placement::Add<VelaDesktopManager>("has pictures of this machine's monitors for whoever asks");
    Placement::Add<TouchEncoder>("sends the touches on this screen to those who watch this device");
    Placement::Add<TouchDecoder>("tells of the touches on the watched device's screen");
    Placement::Add<LargeFileEncoder>("sends data of any size to those who watch this device");
    Placement::Add<LargeFileDecoder>("puts such data together again");
    Placement::Add<VelaNetworkTransformView>("its object stands at the same place on all devices of a link");
    Placement::Add<NetworkActionServer>("passes commands on to all devices that are connected to it");
    Placement::Add<NetworkActionClient>("sends commands to such a server, and hears what it passes on");
    Placement::Add<NetworkDiscovery>("finds another device in the network, or lets itself be found");
    Placement::Add<VelaDataStreamComponent>("plain bytes from device to device, for programs that speak their own");
    Placement::Add<VelaWebSocketManager>("devices in different networks meet in a room of a relay server");
}

} // namespace lumora
