#include "session/panels/RemoteScreenLoader.h"

#include "foundation/storage/StorageManager.h"

namespace lumora {

void RemoteScreenLoader::Start() {
    for (auto& folder : {StorageManager::externalStoragePath, StorageManager::internalStoragePath}) {
        Path own = Path(folder) / "remotescreen.jpg";
        if (std::error_code ignored; folder.empty() || !std::filesystem::exists(own, ignored)) continue;
        Show(Address::OfProgram("file://" + own.string()));
        return onLoaded.Add(*this, [this](const ImageResult& image) {
            if (!image && std::exchange(isOwn, false)) After(0, [this] { LoadImage::Start(); });
        });
    }
    LoadImage::Start();
}

} // namespace lumora
