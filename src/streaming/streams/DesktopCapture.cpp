#include "streaming/streams/DesktopCapture.h"

namespace lumora {

void VelaDesktop::ShowCursor(bool on) {
    if (on != std::exchange(showCursor, on)) worker.reset();
}

void VelaDesktop::RequestUpdate() {
    if (!worker) {
        reader.reset();
        worker.emplace(
            CodecWorker<bool, Frame>::Takes::Newest, [this](bool withCursor) { return Capture(withCursor); },
            [this](const Frame& frame) { Take(frame); });
    }
    worker->Put(showCursor);
}

VelaDesktop::Frame VelaDesktop::Capture(bool withCursor) {
    try {
        if (!reader) reader.emplace(displayIndex, withCursor);
        return {reader->Capture(), reader->Place().origin};
    } catch (const std::exception&) {
        // The monitor has another size now, or is gone: the next request searches for it again.
        reader.reset();
        throw;
    }
}

void VelaDesktop::Take(const Frame& frame) {
    const Image& picture = frame.picture;
    origin = frame.origin;
    if (texture && texture->Width() == picture.width && texture->Height() == picture.height)
        texture->Update(0, 0, picture.width, picture.height, picture.pixels.data());
    else
        texture = Texture::Create(picture);
}

void VelaDesktopManager::OnEnable() {
    // The window system may take its time to answer.
    counting = Workers::Run([](auto) { return int(DesktopReader::Monitors().size()); });
    counting.Then([this](const JobResult<int>& count) {
        for (int i = 0; count && i < *count; i++) desktops.push_back(std::make_unique<VelaDesktop>(i));
    });
}

VelaDesktop* VelaDesktopManager::GetDesktop(int displayIndex) const {
    return size_t(displayIndex) < desktops.size() ? desktops[size_t(displayIndex)].get() : nullptr;
}

void VelaDesktopManager::OnDisable() {
    counting = {};
    desktops.clear();
}

} // namespace lumora
