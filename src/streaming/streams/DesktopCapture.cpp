/*
 * Takes pictures of monitors on a worker and keeps the newest of each as a texture. RequestUpdate
 * queues a request, Capture answers it on the worker, and Take puts the result into the texture.
 * The manager counts the monitors in a background job, so GetDesktop gives null until that has
 * finished.
 */
#include "streaming/streams/DesktopCapture.h"

namespace lumora {

void VelaDesktop::ShowCursor(bool on) {
    // The reader receives the cursor choice only when it is opened, so a real change drops the
    // worker, and the next RequestUpdate starts both anew.
    if (on != std::exchange(showCursor, on)) worker.reset();
}

void VelaDesktop::RequestUpdate() {
    if (!worker) {
        reader.reset();
        worker.emplace(
            CodecWorker<bool, Image>::Takes::Newest, [this](bool withCursor) { return Capture(withCursor); },
            [this](const Image& picture) { Take(picture); });
    }
    worker->Put(showCursor);
}

Image VelaDesktop::Capture(bool withCursor) {
    try {
        if (!reader) reader.emplace(displayIndex, withCursor);
        return reader->Capture();
    } catch (const std::exception&) {
        // The monitor has another size now, or is gone: the next request searches for it again.
        reader.reset();
        throw;
    }
}

void VelaDesktop::Take(const Image& picture) {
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
    // A negative index turns into a huge size_t, so this one comparison refuses -1 as well.
    return size_t(displayIndex) < desktops.size() ? desktops[size_t(displayIndex)].get() : nullptr;
}

void VelaDesktopManager::OnDisable() {
    counting = {};
    desktops.clear();
}

} // namespace lumora
