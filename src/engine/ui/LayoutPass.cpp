#include "engine/ui/LayoutPass.h"

namespace lumora {

void LayoutPass::Queue(Rectangle& changed) {
    // While groups arrange their members, everything below them is laid out anyway.
    if (running || changed.dirty) return;
    changed.dirty = true;
    queue.emplace_back(changed);
}

void LayoutPass::Run() {
    // A listener may change sizes again. Two listeners that never agree must not hold up the frame.
    for (int round = 0; round < 8 && !queue.empty(); round++)
        for (auto& root : TakeRoots())
            if (root && root->dirty) LayOut(*root);
}

/// The rectangles where layout has to begin, for all that is queued. They are found before anything is laid out, and
/// the innermost come first: a group that only grows taller arranges its members along the vertical axis only, and then
/// counts them as laid out.
std::vector<Ref<Rectangle>> LayoutPass::TakeRoots() {
    std::vector<Ref<Rectangle>> roots;
    for (auto& changed : std::exchange(queue, {}))
        if (changed && changed->dirty) roots.emplace_back(RootOf(*changed));
    std::ranges::stable_sort(roots, std::greater{}, [](auto& root) {
        int depth = 0;
        for (Object* above = root->GetObject().Parent(); above; above = above->Parent()) depth++;
        return depth;
    });
    return roots;
}

void LayoutPass::RunBelow(Rectangle& top) {
    MarkAll(top);
    LayOut(RootOf(top));
}

void LayoutPass::MarkAll(Rectangle& rectangle) {
    rectangle.dirty = true;
    for (Object* child : rectangle.GetObject().Children())
        if (Rectangle* below = child->Get<Rectangle>()) MarkAll(*below);
}

/// The wish of a group depends on its members, so the groups around it may have to change too.
Rectangle& LayoutPass::RootOf(Rectangle& changed) {
    Rectangle* root = &changed;
    while (Object* parent = root->GetObject().Parent()) {
        Rectangle* above = parent->Get<Rectangle>();
        if (!above || !parent->Get<LayoutGroup>()) break;
        above->dirty = true;
        root = above;
    }
    return *root;
}

void LayoutPass::LayOut(Rectangle& root) {
    std::vector<Ref<Rectangle>> resized;
    {
        struct Running {
            bool before = std::exchange(running, true);
            ~Running() { running = before; }
        } mark;
        for (int axis : {0, 1}) Arrange(root, axis);
        Settle(root, resized);
    }
    for (auto& rectangle : resized)
        if (rectangle) rectangle->onResized();
}

void LayoutPass::Arrange(Rectangle& rectangle, int axis) {
    // A rectangle that has neither changed nor got another size is in its place already.
    if (!rectangle.dirty && !rectangle.resized) return;
    Object& object = rectangle.GetObject();
    if (auto* fit = object.Get<FitContent>(); fit && fit->Enabled() && (axis == 0 ? fit->width : fit->height)) {
        glm::vec2 offset = rectangle.SizeOffset();
        offset[axis] += LayoutGroup::WishOf(rectangle, axis).preferred - rectangle.Size()[axis];
        rectangle.SetSizeOffset(offset);
    }
    if (auto* group = object.Get<LayoutGroup>(); group && group->Enabled()) group->Arrange(axis);
    for (Object* child : object.Children())
        if (Rectangle* below = child->Get<Rectangle>(); below && child->Active()) Arrange(*below, axis);
}

void LayoutPass::Settle(Rectangle& rectangle, std::vector<Ref<Rectangle>>& resized) {
    if (!rectangle.dirty && !rectangle.resized) return;
    rectangle.dirty = false;
    if (std::exchange(rectangle.resized, false) && rectangle.onResized.HasListeners()) resized.emplace_back(rectangle);
    for (Object* child : rectangle.GetObject().Children())
        if (Rectangle* below = child->Get<Rectangle>()) Settle(*below, resized);
}

} // namespace lumora
