/*
 * Brings drawn pictures back to main memory through pixel buffers, without waiting for the
 * graphics card. Next picks a slot, the caller draws into its target, Fetch starts the copy and a
 * later Update hands out the mapped bytes. When the last holder lets go of them, the slot is given
 * back on the main thread and can be used again.
 */
#include "engine/graphics/Readback.h"

#include "engine/base/Workers.h"
#include "engine/graphics/Display.h"

#include <GLES3/gl3.h>

namespace lumora {

/// A picture on its way: copied into a buffer that the processor can see, and lent from there.
struct Readback::Slot {
    // Next reuses a Free slot, Update watches a Copying one, and a Lent one stays mapped until
    // TakeBack.
    enum class State { Free, Copying, Lent };

    explicit Slot(glm::ivec2 size)
        : target(size.x, size.y, false), buffer(GlHandle::Kind::Buffer), session(Display::Session()) {
        glBindBuffer(GL_PIXEL_PACK_BUFFER, buffer.Name());
        // Null data reserves the memory without filling it.
        glBufferData(GL_PIXEL_PACK_BUFFER, Bytes(), nullptr, GL_STREAM_READ);
        glBindBuffer(GL_PIXEL_PACK_BUFFER, 0);
    }
    ~Slot() {
        // A fence means nothing outside the context that made it, so it is left alone once the
        // session has changed.
        if (IsThere() && fence) glDeleteSync(fence);
    }

    // Widened before multiplying, so large sizes don't overflow an int. 640 by 360 pixels take
    // 921,600 bytes.
    GLsizeiptr Bytes() const { return GLsizeiptr(target.Size().x) * target.Size().y * 4; }
    /// Whether the display for which the slot was made is still open.
    bool IsThere() const { return session == Display::Session(); }

    // A timeout of 0 asks without waiting. The flush makes sure that the fence is on its way to
    // the card, or it might never be reached.
    bool Reached() const { return glClientWaitSync(fence, GL_SYNC_FLUSH_COMMANDS_BIT, 0) != GL_TIMEOUT_EXPIRED; }

    void Copy() {
        glBindFramebuffer(GL_READ_FRAMEBUFFER, target.Handle());
        glBindBuffer(GL_PIXEL_PACK_BUFFER, buffer.Name());
        glPixelStorei(GL_PACK_ALIGNMENT, 4);
        // With a pack buffer bound, the null is an offset into it, and the call needn't wait for
        // the pixels.
        glReadPixels(0, 0, target.Size().x, target.Size().y, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
        glBindBuffer(GL_PIXEL_PACK_BUFFER, 0);
        if (fence) glDeleteSync(fence);
        fence = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
        state = State::Copying;
    }
    const uint8_t* Map() {
        glBindBuffer(GL_PIXEL_PACK_BUFFER, buffer.Name());
        auto* bytes = glMapBufferRange(GL_PIXEL_PACK_BUFFER, 0, Bytes(), GL_MAP_READ_BIT);
        glBindBuffer(GL_PIXEL_PACK_BUFFER, 0);
        state = bytes ? State::Lent : State::Free;
        return static_cast<const uint8_t*>(bytes);
    }
    // A buffer must be unmapped before the next copy goes into it. If its display is gone, there
    // is nothing left to unmap.
    void TakeBack() {
        if (IsThere()) {
            glBindBuffer(GL_PIXEL_PACK_BUFFER, buffer.Name());
            glUnmapBuffer(GL_PIXEL_PACK_BUFFER);
            glBindBuffer(GL_PIXEL_PACK_BUFFER, 0);
        }
        state = State::Free;
    }

    RenderTarget target;
    GlHandle buffer;
    int session;
    GLsync fence = nullptr;
    State state = State::Free;
    std::function<void(Pixels)> take;
};

Readback::Readback() = default;
Readback::~Readback() = default;

bool Readback::Full() const {
    return size_t(std::ranges::count_if(slots, [](auto& slot) { return slot->state != Slot::State::Free; })) >= most;
}

RenderTarget* Readback::Next(glm::ivec2 size) {
    if (!Display::IsOpen() || Full()) return nullptr;
    // Free slots of another size go, so a change of size doesn't pile up buffers; those in use
    // stay until they are free.
    std::erase_if(slots, [size](auto& slot) {
        return !slot->IsThere() || (slot->state == Slot::State::Free && slot->target.Size() != size);
    });
    auto free = std::ranges::find(slots, Slot::State::Free, [](auto& slot) { return slot->state; });
    // The slot stays Free until Fetch, so calling Next again with the same size before that gives
    // the same target.
    next = free != slots.end() ? *free : slots.emplace_back(std::make_shared<Slot>(size));
    return &next->target;
}

// Needs a Next before it that didn't return null.
void Readback::Fetch(std::function<void(Pixels)> take) {
    next->take = std::move(take);
    next->Copy();
}

void Readback::Update() {
    std::erase_if(slots, [](auto& slot) { return !slot->IsThere(); });
    // Goes through a copy of the list, because `take` may call Next, which changes `slots`.
    for (auto& slot : std::vector(slots)) {
        if (slot->state != Slot::State::Copying || !slot->Reached()) continue;
        // `take` is moved out before the call, so the slot doesn't keep what it captured. The
        // deleter holds the slot, so the bytes outlive even the Readback; it may run on any
        // thread, while unmapping needs the one with the context.
        if (const uint8_t* bytes = slot->Map())
            std::exchange(slot->take,
                          nullptr)(Pixels(bytes, [slot](const uint8_t*) { PostToMain([slot] { slot->TakeBack(); }); }));
    }
}

} // namespace lumora
