#include "skin/types/SkinElementCloner.h"

#include "engine/base/Clock.h"
#include "engine/base/Texts.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinElement.h"
#include "skin/elements/SkinFlexLayout.h"
#include "skin/pointers/SkinOrderDragController.h"
#include "skin/reading/SkinCreator.h"
#include "skin/types/PlacedWithin.h"
#include "skin/types/SkinElementScrollArea.h"
#include "state/skin/SkinVariables.h"
#include "ui/widgets/OrderSynchronizer.h"

#include <fmt/format.h>

#include <ranges>

namespace lumora {

namespace {

constexpr std::string_view noClones = "_nop_";

/// Cloners that are being rebuilt over several frames.
std::vector<Ref<SkinElementCloner>> unfinishedCloners;

/// Limits the clones that are made at once: cloners in hotspots, and cloners that fill each other, may need very many.
bool FrameAllowsClones(int objects) {
    static long frame = 0;
    static int cloned = 0;
    if (std::exchange(frame, Time::Frame()) != Time::Frame()) cloned = 0;
    return (cloned += objects) <= 2 * int(mostClonedObjects);
}

/// Whether an element in the clones reacts to more than pointers: it would miss events before it is made.
bool ClonesListen(const pugi::xml_node& cloner) {
    static constexpr std::string_view pointed[] = {"click", "doubleclick", "enter",   "over",   "mouseover",
                                                   "leave", "mousedown",   "mouseup", "pressed"};
    return std::ranges::any_of(cloner.select_nodes(".//element/action/source"), [](auto& source) {
        return std::ranges::count(pointed, std::string_view(source.node().child_value())) == 0;
    });
}

/// The size of the elements directly in the clone; that of a cell when there are none.
glm::vec2 MeasureCloneContent(const SkinElementClone& clone, glm::vec2 cell) {
    glm::vec2 size{0};
    for (Object* child : clone.GetObject().Children()) {
        auto* rectangle = child->Get<Rectangle>();
        auto* element = child->Get<SkinElement>();
        glm::vec2 margin = element ? glm::vec2(element->marginRight, element->marginBottom) : glm::vec2(0);
        if (rectangle)
            size = glm::max(size, glm::abs(rectangle->Position()) +
                                      (element ? element->OuterSize() : rectangle->Size()) + margin);
    }
    return {size.x > 0 ? size.x : cell.x, size.y > 0 ? size.y : cell.y};
}

} // namespace

// Making clones.

void SkinElementCloner::BuildCloner() {
    const ElementProperties& properties = Element().elementDict;
    tableItems = ReadCloneTable(Element());
    clonerFilterTags = properties.GetDictString("clonerfiltertags");
    layout.direction = CloneLayout::DirectionNamed(properties.GetDictString("clonerdirection"));
    layout.invert = properties.GetSwitch("clonerinvert");
    layout.repeat = clonerRepeatRaw = clonerRepeatDefault = std::max(properties.GetDictInt("clonerrepeat"), 1);
    // This part of the node is read only once: it stands among all the rows of the table.
    const pugi::xml_node& node = Element().xmlNode;
    look = node.child("element");
    objectsInClone = 1 + int(node.select_nodes(".//element").size());
    nests = bool(node.select_node(".//element[type='cloner']"));
    ListClones();
}

std::vector<std::string> SkinElementCloner::FilterTags() const {
    std::vector<std::string> tags = Split(clonerFilterTags, "|");
    if (auto& around = Element().parentClone; around && Element().elementDict.GetSwitch("clonerinherittags"))
        tags.push_back(around->tag);
    std::erase_if(tags, [](const std::string& tag) { return tag.empty() || tag == noClones; });
    return tags;
}

void SkinElementCloner::ListClones() {
    listed.clear();
    if (clonerFilterTags == noClones || overgrown) return;
    const ElementProperties& properties = Element().elementDict;
    listed = ListCloneValues(LowerAscii(properties.GetDictString("clonersource")), tableItems, FilterTags());
    if (!properties.GetSwitch("clonerinvertorder")) std::ranges::reverse(listed);
}

SkinElementCloner* SkinElementCloner::Outer() const {
    auto& around = Element().parentClone;
    return around ? around->parentCloner.Get() : nullptr;
}

int SkinElementCloner::Count(int objects) {
    objectsInAll += objects;
    return Outer() ? Outer()->Count(objects) : objectsInAll;
}

Object* SkinElementCloner::CreateNextClone() {
    if (listed.empty()) return nullptr;
    SkinElement& element = Element();
    if (Count(0) + objectsInClone > int(mostClonedObjects) || !FrameAllowsClones(objectsInClone)) {
        GiveUp();
        return nullptr;
    }
    Count(objectsInClone);
    CloneValues values = std::move(listed.back());
    listed.pop_back();
    Object& object =
        Rectangle::Create(fmt::format("{}-{}", element.skin_id, clones.size()), element.Content()).GetObject();
    auto& clone = object.Add<SkinElementClone>();
    clone.cloneIndex = CloneCount();
    clone.parentCloner = this;
    clone.placeHolders = std::move(values.placeHolders);
    clone.currentNode = std::move(values.node);
    clone.tag = std::move(values.tag);
    clones.push_back(clone);
    return &object;
}

/// Stops making clones. The beginning of a long list is still useful. But thousands of clones of clones on top of each
/// other would only slow everything down.
void SkinElementCloner::GiveUp() {
    if (Outer()) return Outer()->GiveUp();
    listed.clear();
    overgrown = nests;
    if (nests) DestroyClones();
    SkinCreator::ReportMistake(fmt::format("The cloner \"{}\" would make more than {} elements. {} is left out.",
                                           Element().skin_id, mostClonedObjects, nests ? "It" : "The rest"));
}

void SkinElementCloner::DestroyClones() {
    Element().childElements.clear();
    layout.measured.clear();
    layout.count = clonerStartItem = 0;
    Count(-objectsInAll);
    for (auto& clone : std::exchange(clones, {})) clone->GetObject().Destroy();
}

void SkinElementCloner::InitElement() {
    // How many fit depends on the parent too.
    if (auto& parent = Element().parentElement) parent->posTransform->onResized.Add(*this, [this] { LayOut(); });
    TakeClones();
}

void SkinElementCloner::TakeClones() {
    placed = true;
    if (Draggable()) {
        for (auto& clone : clones) clone->GetObject().Add<SkinOrderDragController>();
        ShareOrder();
    }
    LayOut();
}

/// Also on devices that repeat this device's actions.
void SkinElementCloner::ShareOrder() {
    Object& list = Element().Content().GetObject();
    if (!list.Get<OrderSynchronizer>())
        list.Add<OrderSynchronizer>().onOrdered.Add(*this, [this] { RepositionAllClones(); });
}

bool SkinElementCloner::Draggable() const {
    return Element().advanced.css_classes.contains("clones-draggable") &&
           layout.direction != CloneLayout::Direction::None;
}

bool SkinElementCloner::SetValue(const std::string& tags, const std::string&) {
    clonerFilterTags = tags;
    if (!BeginRebuild()) return true;
    // A small cloner is always rebuilt at once, so that the next action finds its elements, however slow the device is.
    constexpr size_t fewObjects = 100;
    bool few = !nests && listed.size() * size_t(objectsInClone) <= fewObjects;
    if (!Rebuild(few || ClonesListen(Element().xmlNode))) return true;
    std::erase_if(unfinishedCloners, [this](auto& other) { return !other || other == this; });
    unfinishedCloners.emplace_back(this);
    slices = SkinGlobals::Build().StartRoutine([cloner = Ref(this)]() -> Routine {
        do co_await NextFrame();
        while (cloner && cloner->Rebuild(false));
    });
    return true;
}

void SkinElementCloner::SetTable(std::vector<CloneItem> rows, bool draggable) {
    tableItems = std::move(rows);
    clonerFilterTags.clear();
    Element().elementDict.Set("clonersource", "table");
    auto& classes = Element().advanced.css_classes;
    if (draggable)
        classes.insert("clones-draggable");
    else
        classes.erase("clones-draggable");
    if (draggable && layout.direction == CloneLayout::Direction::None)
        layout.direction = CloneLayout::Direction::Vertical;
    RebuildClones();
}

void SkinElementCloner::RebuildClones() {
    if (BeginRebuild()) Rebuild(true);
}

bool SkinElementCloner::BeginRebuild() {
    SkinElement& element = Element();
    if (rebuilding) {
        SkinCreator::ReportMistake(
            fmt::format("The cloner \"{}\" is filled anew by its own clones, again and again.", element.skin_id));
        return false;
    }
    slices.Stop();
    DestroyClones();
    ListClones();
    // The clones are made when the element is set up.
    if (!placed) return false;
    rebuild = {};
    rebuild.First(element, [this](SkinElement&) { OnChildrenReady(); });
    rebuild.First(element, [this](SkinElement& filled) {
        TakeClones();
        for (auto& child : filled.childElements | std::views::reverse)
            if (child) rebuild.SetUp(*child);
    });
    rebuild.MakeClones(*this);
    return true;
}

bool SkinElementCloner::Rebuild(bool atOnce) {
    // All cloners share the time that is set aside in a frame.
    static std::pair<long, double> slice;
    if (slice.first != Time::Frame()) slice = {Time::Frame(), Time::Real()};
    rebuilding = true;
    if (atOnce) rebuild.Finish();
    bool goesOn = !atOnce && rebuild.StepWithinSlice(slice.second);
    rebuilding = false;
    if (!goesOn) std::erase(unfinishedCloners, this);
    return goesOn;
}

void SkinElementCloner::FinishRebuilds(const std::function<bool(std::string_view)>& isWanted) {
    for (auto& cloner : std::vector(unfinishedCloners)) {
        if (!cloner || cloner->rebuilding) continue;
        auto ids = cloner->Element().xmlNode.select_nodes(".//element/id");
        if (std::ranges::any_of(ids, [&](auto& id) { return isWanted(id.node().child_value()); }))
            cloner->Rebuild(true);
    }
}

// Placing them.

void SkinElementCloner::UpdateSize(float, float) { LayOut(); }

void SkinElementCloner::SetClonerRepeat(int rawValue) {
    clonerRepeatRaw = std::max(rawValue, 1);
    LayOut();
}

void SkinElementCloner::OnChildrenReady() {
    if (!Element().elementDict.GetSwitch("clonerautosize")) return RepositionAllClones();
    for (auto& child : Element().childElements)
        if (child) child->onContentSizeChanged.Add(*this, [this] { AutoSizeClones(); });
    AutoSizeClones();
}

void SkinElementCloner::AutoSizeClones() {
    layout.measured.clear();
    for (auto& clone : clones) layout.measured.push_back(MeasureCloneContent(*clone, layout.cell));
    LayOut();
}

glm::vec2 SkinElementCloner::GetContentSize() const { return layout.ContentSize(); }

void SkinElementCloner::LayOut() {
    if (!placed) return;
    SkinElement& element = Element();
    layout.count = CloneCount();
    layout.cell = {element.position.width, element.position.height};
    layout.pivot = AnchorPoint(element.position.anchor);
    layout.padding = {element.paddingLeft, element.paddingBottom, element.paddingRight, element.paddingTop};
    ResolveClonerRepeat();
    if (layout.Single()) UpdatePagination();
    RepositionAllClones();
    if (auto* area = GetObject().GetAbove<SkinElementScrollArea>(true)) area->ContentChanged();
    element.NotifyContentSizeChanged();
}

void SkinElementCloner::ResolveClonerRepeat() {
    layout.repeat = clonerRepeatRaw;
    const std::string& unit = Element().elementDict.GetDictString("clonerrepeatunit");
    if (unit.empty() || unit == "columns" || unit == "rows") return;
    int axis = layout.Horizontal() ? 1 : 0;
    float available = float(clonerRepeatRaw) * (unit == "percent" ? Element().ReferenceSize()[axis] / 100 : 1);
    layout.repeat = layout.cell[axis] > 0 ? int(std::clamp(std::ceil(available / layout.cell[axis]), 1.0f, 1e6f)) : 1;
}

void SkinElementCloner::RepositionAllClones() {
    lastNear.reset();
    std::vector<SkinElementClone*> inOrder;
    CloneLayout ordered = layout;
    for (Object* child : Element().Content().GetObject().Children())
        if (auto* clone = child->Get<SkinElementClone>()) {
            if (!layout.measured.empty()) ordered.measured[inOrder.size()] = layout.measured[size_t(clone->cloneIndex)];
            inOrder.push_back(clone);
        }
    ordered.count = int(inOrder.size());
    auto places = ordered.Places();
    glm::vec2 offset = PageOffset(places) + glm::vec2(0, GetCorrection());
    for (size_t i = 0; i < places.size(); i++)
        if (!inOrder[i]->isDragging)
            inOrder[i]->Get<Rectangle>()->Pin(layout.pivot, places[i].position + offset, places[i].size);
    if (Element().flexLayout) Element().flexLayout->DoLayout();
}

/// A cloner in a clone may align its own clones with those around it.
float SkinElementCloner::GetCorrection() const {
    auto& around = Element().parentClone;
    if (!around || !around->parentCloner) return 0;
    const CloneLayout& outer = around->parentCloner->layout;
    const std::string& align = Element().advanced.css_vr_styles.cloneColumnAlign;
    float start = outer.cell.y * float(around->cloneIndex), height = layout.cell.y;
    if (align == "top") return start;
    if (align != "fit" || height <= 0) return 0;
    // Moves up by whole clones, as long as its end is below the end of the outer cloner.
    constexpr float mostSteps = 51;
    float overhang = start + height * float(layout.count - 1) - outer.cell.y * float(outer.count - 1);
    return height * std::clamp(std::floor(std::min(overhang, start) / height), 0.0f, mostSteps);
}

void SkinElementCloner::KeepNear(const Rectangle& viewport) {
    // When the places of clones depend on each other, none can be left out.
    if (nests || Element().flexLayout || Draggable()) return;
    const Object& content = Element().Content().GetObject();
    glm::mat4 toContent = glm::inverse(PlacedWithin(content, viewport.GetObject()));
    Rect near = BoundsOf(viewport.Local(), toContent);
    if (!std::isfinite(near.size.x + near.size.y)) return;
    if (lastNear && lastNear->min == near.min && lastNear->size == near.size) return;
    lastNear = near;
    glm::vec2 margin = glm::max(near.size / 4.0f, layout.cell), low = near.min - margin, high = near.Max() + margin;
    for (auto& clone : clones) {
        glm::vec2 at = clone->GetObject().LocalPosition();
        glm::vec2 size = layout.measured.empty() ? layout.cell : layout.measured[size_t(clone->cloneIndex)];
        glm::vec2 corner = at - layout.pivot * size;
        clone->SetNearView(corner.x <= high.x && corner.y <= high.y && corner.x + size.x >= low.x &&
                           corner.y + size.y >= low.y);
    }
}

// Pages.

void SkinElementCloner::UpdatePagination() {
    SkinElement& element = Element();
    int axis = layout.Horizontal() ? 0 : 1;
    float available = Element().ReferenceSize()[axis] - std::abs(axis == 0 ? element.position.x : element.position.y);
    // A scroll area has room for all.
    auto* parent = element.parentElement.Get();
    bool scrolls = parent && parent->Get<SkinElementScrollArea>();
    auto places = layout.Places();
    clonerStartItem = std::clamp(clonerStartItem, 0, std::max(layout.count - 1, 0));
    clonerFitsItems = 0;
    float sum = 0, used = 0;
    for (int index = 0; index < layout.count; index++) {
        if (index >= clonerStartItem) sum += places[size_t(index)].size[axis];
        bool shown = index >= clonerStartItem && (scrolls || sum <= available);
        clones[size_t(index)]->SetOnPage(shown);
        if (!shown) continue;
        clonerFitsItems++;
        used = sum;
    }
    centerOffset = element.elementDict.GetSwitch("clonercenter") ? std::max(available - used, 0.0f) / 2 : 0;
    auto tell = [&](const char* suffix, bool value) {
        SkinVariables::SetVariableValue(element.skin_id + suffix, VariableOperation::Set, value ? "1" : "0", true,
                                        true);
    };
    tell("_hasUp", clonerStartItem + clonerFitsItems < layout.count);
    tell("_hasDown", clonerStartItem > 0);
}

glm::vec2 SkinElementCloner::PageOffset(const std::vector<CloneLayout::Place>& places) const {
    if (!layout.Single() || size_t(clonerStartItem) >= places.size()) return glm::vec2(0);
    auto leadingEdge = [&](const CloneLayout::Place& place) {
        glm::vec2 edge = layout.invert ? glm::vec2(1, 0) : glm::vec2(0, 1);
        return place.position + (edge - layout.pivot) * place.size;
    };
    glm::vec2 along = layout.Horizontal() ? glm::vec2(1, 0) : glm::vec2(0, -1);
    glm::vec2 back = leadingEdge(places[0]) - leadingEdge(places[size_t(clonerStartItem)]);
    return back * glm::abs(along) + along * (layout.invert ? -centerOffset : centerOffset);
}

void SkinElementCloner::PageNext() {
    // The last page is a full one.
    clonerStartItem = std::min(clonerStartItem + clonerFitsItems, std::max(CloneCount() - clonerFitsItems, 0));
    LayOut();
}

void SkinElementCloner::PagePrevious() {
    clonerStartItem = std::max(clonerStartItem - clonerFitsItems, 0);
    LayOut();
}

} // namespace lumora
