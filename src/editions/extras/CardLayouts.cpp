#include "editions/extras/CardLayouts.h"

#include "engine/base/Log.h"
#include "engine/scene/World.h"
#include "foundation/edition/Customization.h"
#include "library/CardGrid.h"
#include "library/PreviewCard.h"
#include "xr/devices/XRManager.h"

namespace lumora {

/// Cards are a little smaller than usual, because the rows are so close that cards of full size would touch.
static constexpr float cardShare = 0.94f;
/// In a headset, how far the middle of the rows is from eye level, in metres.
static constexpr float middle = -0.25f;

void CardSlots::Awake() {
    AppSettings& settings = Customization::Get().appSettings;
    settings.menuCardPositioner = GetObject();
    // A page holds no more cards than there are places, and fills them all unless the edition wants fewer.
    std::vector<int>& order = settings.menuFillOrder;
    if (order.size() > SlotCount() || order == AppSettings().menuFillOrder) order.resize(SlotCount());
    FitGrid();
}

void CardSlots::FitGrid() const {
    // In a headset the menu puts its header above its own first row, so that row must be as high as the first one here.
    float above = SlotPlace(0).y, raised = middle + above - CardGrid::gridRowHeight.front();
    for (float& height : CardGrid::gridRowHeight) height += raised;
    constexpr float toPageButtons = (PreviewCard::size.y / 2 + CardGrid::gap * 2) * CardGrid::unitSize;
    float& pageButtons = CardGrid::gridPagingPosition.y;
    pageButtons = std::min(pageButtons, middle - above - toPageButtons);
}

void CardSlots::AddCard(Object& card) {
    auto* place = card.Get<Rectangle>();
    if (card.Name() == "EmptyCard" || !place) return;
    auto free = std::ranges::find_if(cards, [](auto& taken) { return !taken; });
    if (free != cards.end())
        *free = *place;
    else if (cards.size() < SlotCount())
        cards.emplace_back(*place);
    else {
        Log::Warning("[CardSlots AddCard] There is no place for {}", card.Name());
        return card.SetActive(false);
    }
    PlaceAll();
}

void CardSlots::ResetCards() {
    for (auto& card : std::exchange(cards, {}))
        if (card) card->GetObject().Destroy();
}

size_t CardSlots::CardCount() const {
    return size_t(std::ranges::count_if(cards, [](auto& card) { return bool(card); }));
}

/// The room that the cards must fit into; zero in a headset, where there is no limit.
glm::vec2 CardSlots::Room() const {
    if (XRManager::vrActive) return glm::vec2(0);
    for (auto& card : cards)
        if (auto* room = card ? card->GetObject().Parent()->Get<Rectangle>() : nullptr) return room->Size();
    return placedIn;
}

void CardSlots::Update() {
    if (CardCount() && Room() != placedIn) PlaceAll();
}

void CardSlots::PlaceAll() {
    placedIn = Room();
    glm::vec2 half(0);
    for (size_t slot = 0; slot < cards.size(); slot++)
        half = glm::max(half, glm::abs(SlotPlace(slot)) / CardGrid::unitSize + PreviewCard::size / 2.f);
    glm::vec2 fit = placedIn / half / 2.f;
    float scale = placedIn == glm::vec2(0) ? 1 : std::min({fit.x, fit.y, 1.f});
    for (size_t slot = 0; slot < cards.size(); slot++) {
        if (!cards[slot]) continue;
        Rectangle& card = *cards[slot];
        card.GetObject().SetLocalScale(scale * cardShare);
        if (XRManager::vrActive) {
            PlaceInHeadset(card, slot);
            continue;
        }
        card.Pin({0.5f, 0.5f}, SlotPlace(slot) / CardGrid::unitSize * scale, PreviewCard::size);
        card.SetDepth(0).GetObject().SetLocalRotation({1, 0, 0, 0});
    }
}

void CardSlots::PlaceInHeadset(Rectangle& card, size_t slot) const {
    card.Pin({0.5f, 0.5f}, (SlotPlace(slot) + glm::vec2(0, middle)) / CardGrid::unitSize, PreviewCard::size);
    card.SetDepth(0).GetObject().SetLocalRotation({1, 0, 0, 0});
}

glm::vec2 KestraneCardPositioner::SlotPlace(size_t slot) const {
    static constexpr glm::vec2 ofNine[] = {{-2.2f, 1.2f}, {0, 1.2f},      {2.2f, 1.2f}, {-2.2f, 0},   {0, 0},
                                           {2.2f, 0},     {-2.2f, -1.2f}, {0, -1.2f},   {2.2f, -1.2f}};
    static constexpr glm::vec2 ofSeven[] = {{-1.2f, 1.2f}, {1.2f, 1.2f},   {-2.2f, 0},   {0, 0},
                                            {2.2f, 0},     {-1.2f, -1.2f}, {1.2f, -1.2f}};
    return (seven ? ofSeven[slot] : ofNine[slot]) * cardPositionScale;
}

float TeskLearningCardPositioner::Column(size_t slot) const {
    size_t columns = (CardCount() + 1) / 2;
    return float(slot / 2) - float(columns - 1) / 2;
}

glm::vec2 TeskLearningCardPositioner::SlotPlace(size_t slot) const {
    float width = CardGrid::distance * glm::radians(cardAngle);
    return {Column(slot) * width, (slot % 2 ? -0.6f : 0.6f) * cardPositionScale};
}

void TeskLearningCardPositioner::PlaceInHeadset(Rectangle& card, size_t slot) const {
    CardGrid::PlaceOnBow(card, Column(slot) * cardAngle, (SlotPlace(slot).y + middle) / CardGrid::unitSize);
}

void TeskMenuSettings::Awake() {
    CardGrid::gridCards = 12;
    CardGrid::gridColumns = 6;
    CardGrid::gridRows = 2;
    CardGrid::gridOrder = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11};
    CardGrid::gridAngles = {-72, -42, -14, 14, 42, 72};
    CardGrid::gridRotationCorrection = {72, 57, 43, 28, 14};
    CardGrid::gridRowHeight = {0.15f, -1.12f, 2.24f};
    CardGrid::gridPagingPosition = {0, -2, 4};
    // An edition may place this before the layout of its cards, or after it.
    for (CardSlots* layout : World::Get().All<CardSlots>()) layout->FitGrid();
}

} // namespace lumora
