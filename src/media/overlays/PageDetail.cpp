#include "media/overlays/PageDetail.h"

#include "engine/base/Log.h"
#include "engine/base/Workers.h"
#include "media/overlays/PdfDocument.h"
#include "ui/headset/MagnifyingGlass.h"

namespace lumora {

static Rect Cut(glm::vec2 min, glm::vec2 max) {
    min = glm::clamp(min, 0.0f, 1.0f);
    return {min, glm::clamp(max, 0.0f, 1.0f) - min};
}

static bool Holds(const Rect& outer, const Rect& inner) {
    return glm::all(glm::lessThanEqual(outer.min, inner.min)) &&
           glm::all(glm::greaterThanEqual(outer.Max(), inner.Max()));
}

void PageDetail::Follow(std::shared_ptr<const PdfDocument> newDocument, int index, glm::ivec2 size) {
    Clear();
    document = std::move(newDocument);
    page = index;
    pixels = size;
}

void PageDetail::Clear() {
    drawing.Stop();
    if (detail) detail->Destroy();
    shown = {};
}

void PageDetail::Update() {
    auto* lens = MagnifyingGlass::Instance();
    auto seen = lens && document ? lens->PartOf(*Get<Rectangle>()) : std::nullopt;
    if (!seen) {
        // The page is whole without it, and the next time the lens may be elsewhere.
        if (detail && !lens->IsActive()) Clear();
        return;
    }
    constexpr float coarseAtMost = 1.3f, wastefulFrom = 4;
    float wanted = float(MagnifyingGlass::pictureSize) / (seen->size.x * float(pixels.x));
    float ratio = wanted / shownFiner;
    bool fits = Holds(shown, Cut(seen->min, seen->Max())) && ratio < coarseAtMost && ratio * wastefulFrom > 1;
    if (wanted < coarseAtMost || fits || drawing.Running()) return;
    // More than the lens shows, so that it can move a little.
    glm::vec2 around = seen->size / 2.0f;
    drawing = StartRoutine(Draw(Cut(seen->min - around, seen->Max() + around), wanted));
}

Routine PageDetail::Draw(Rect part, float finer) {
    Rect place{part.min * glm::vec2(pixels), part.size * glm::vec2(pixels)};
    auto rendering =
        Workers::Run([document = document, page = page, height = pixels.y, place, finer](std::stop_token stop) {
            return LevelsOf(document->RenderPart(page, height, place, finer, stop));
        });
    auto drawn = co_await std::move(rendering);
    // Where this fails, the page itself is still there.
    if (drawn) {
        if (detail) detail->Destroy();
        Rectangle& room = Rectangle::Create("Detail", *Get<Rectangle>()).SetAnchors(part.min, part.Max());
        detail = room.GetObject();
        detail->Add<Picture>().SetTexture(Texture::Create(*drawn)).pointerTarget = false;
    } else {
        Log::Warning("[PageDetail] Page {} can't be drawn larger: {}", page + 1, drawn.error);
    }
    shown = part;
    shownFiner = finer;
}

} // namespace lumora
