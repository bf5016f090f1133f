/*
 * Touches travel as small binary records: seven bytes with the label, the count and the screen
 * size, then ten bytes for each touch. The decoder accepts a record only if its length fits the
 * count, and reports the touches first in the sender's pixels, then scaled to this screen.
 * Movement is not sent: the decoder derives it from the positions kept in its slots.
 */
#include "streaming/streams/TouchStream.h"

#include "engine/base/ByteReader.h"
#include "engine/graphics/Display.h"
#include "engine/ui/Rectangle.h"
#include "streaming/transport/OverLink.h"

#include <algorithm>

namespace lumora {

// Must not exceed the number of slots in TouchDecoder, which refuses a record with more touches as
// a whole.
static constexpr size_t mostTouches = 10;

void TouchEncoder::Start() { SendOverLink(onDataByteReadyEvent, *this); }

std::string TouchEncoder::Write(int label, glm::ivec2 screen, const std::vector<Touch>& touches) {
    ByteWriter record;
    size_t count = std::min(touches.size(), mostTouches);
    record.U16(uint16_t(label));
    record.U8(uint8_t(count));
    record.U16(uint16_t(screen.x));
    record.U16(uint16_t(screen.y));
    for (size_t i = 0; i < count; i++) {
        record.U8(uint8_t(touches[i].id));
        record.U8(uint8_t(touches[i].phase));
        record.F32(touches[i].position.x);
        record.F32(touches[i].position.y);
    }
    return record.Take();
}

/// Sends a message without touches once the last finger has gone.
void TouchEncoder::Update() {
    auto& touches = Input::State().touches;
    if (touches.empty() && !detectedTouch) return;
    detectedTouch = !touches.empty();
    onDataByteReadyEvent(Write(label, Display::Size(), touches));
}

void TouchDecoder::Start() {
    // With no touches, this hides all marks until the first finger is reported.
    ShowMarks({}, {});
    HearOverLink(*this, [this](const std::string& datagram) { ProcessTouchesData(datagram); });
}

void TouchDecoder::ProcessTouchesData(const std::string& datagram) {
    if (!ActiveAndEnabled()) return;
    ByteReader reader(datagram);
    if (reader.U16() != uint16_t(label)) return;
    size_t count = reader.U8();
    glm::vec2 screen;
    screen.x = reader.U16();
    screen.y = reader.U16();
    constexpr size_t touchSize = 10;
    // The length must match exactly: two touches need 20 bytes after the head, 27 in all.
    if (reader.Failed() || count > slots.size() || reader.Left() != count * touchSize) return;
    for (size_t i = 0; i < count; i++) {
        slots[i].id = reader.U8();
        // The byte is consumed even if its value is unknown, so the position after it is still
        // read from the right place. The slot then keeps its earlier phase.
        if (uint8_t phase = reader.U8(); phase <= uint8_t(Touch::Phase::Cancelled))
            slots[i].phase = Touch::Phase(phase);
        glm::vec2 position;
        position.x = reader.F32();
        position.y = reader.F32();
        slots[i].delta = position - slots[i].position;
        slots[i].position = position;
    }
    // A copy, because the scaling below must not reach the slots: the next movement is measured
    // from them in the sender's pixels.
    Touches touches(slots.begin(), slots.begin() + std::ptrdiff_t(count));
    onTouchUpdatedEvent(touches);
    // The size is a divisor below, so it must not be zero. A record without touches passes all the
    // same, so that the marks disappear.
    if (!touches.empty() && (screen.x < 1 || screen.y < 1)) return;
    ShowMarks(touches, screen);
    if (touches.empty()) return;
    // From a screen 1920 wide to one 960 wide the factor is 0.5, so a touch at 400 is reported at
    // 200.
    glm::vec2 scale = glm::vec2(Display::Size()) / screen;
    for (Touch& touch : touches) touch.position *= scale, touch.delta *= scale;
    onScaledTouchUpdatedEvent(touches);
}

void TouchDecoder::ShowMarks(const Touches& touches, glm::vec2 screen) {
    for (size_t i = 0; i < marks.size(); i++) {
        auto* mark = marks[i] ? marks[i]->Get<Rectangle>() : nullptr;
        if (!mark) continue;
        mark->GetObject().SetActive(i < touches.size());
        auto* room = marks[i]->Parent() ? marks[i]->Parent()->Get<Rectangle>() : nullptr;
        // Positions count from the middle of the parent: 1440 of 1920 pixels is 0.75, less 0.5
        // leaves a quarter of the parent's width.
        if (room && i < touches.size()) mark->SetPosition((touches[i].position / screen - 0.5f) * room->Size());
    }
}

} // namespace lumora
