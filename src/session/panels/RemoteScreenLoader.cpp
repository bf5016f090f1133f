#include "session/panels/RemoteScreenLoader.h"

#include "foundation/storage/Addresses.h"

namespace lumora {

void RemoteScreenLoader::Start() {
    LoadImage::Start();
    for (auto* address : {"storageext://remotescreen.jpg", "storage://remotescreen.jpg"})
        if (std::string full = FullUrl(address, ""); !full.empty() && !LocalFileMissing(full))
            return LoadImageNow(full);
}

} // namespace lumora
