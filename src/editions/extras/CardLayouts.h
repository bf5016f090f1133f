#pragma once

#include "engine/ui/Rectangle.h"
#include "foundation/edition/SettingsClass.h"
#include "library/ICardPositioner.h"

#include <vector>

namespace lumora {

/// Arranges the menu's cards with one fixed place for each. Cards have full size in a headset; on a screen they shrink
/// to fit into the room of the menu's own rows.
class CardSlots : public Component, public ICardPositioner {
public:
    /// Registers this layout with the menu.
    void Awake() override;
    /// Makes room for its first row in the menu's grid. Call this again after another grid was chosen.
    void FitGrid() const;
    void PrepareLayout(int count) override { Choose(count); }
    /// Puts a card into the first free place, or hides it if there is none.
    void AddCard(Object& card) override;
    void RemoveCard(Object& card) override { card.Destroy(); }
    void ResetCards() override;
    /// Rearranges the cards when a headset was put on or the window has another size.
    void Update() override;

protected:
    virtual void Choose(int /*count*/) {}
    virtual size_t SlotCount() const = 0;
    /// Where the place is, in metres from the middle of a flat wall.
    virtual glm::vec2 SlotPlace(size_t slot) const = 0;
    virtual void PlaceInHeadset(Rectangle& card, size_t slot) const;
    size_t CardCount() const;

private:
    void PlaceAll();
    glm::vec2 Room() const;

    /// A null entry is a free place.
    std::vector<Ref<Rectangle>> cards;
    glm::vec2 placedIn{0};
};

/// A flat wall of cards: three rows of three, or rows of two, three and two if a page has seven.
class KestraneCardPositioner : public CardSlots, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    SETTING(float, cardPositionScale, 1, "how far the cards stand apart");

private:
    void Choose(int count) override { seven = count == 7; }
    size_t SlotCount() const override { return seven ? 7 : 9; }
    glm::vec2 SlotPlace(size_t slot) const override;
    bool seven = false;
};

/// Two rows of up to six cards on an arc around the viewer, filled column by column.
class TeskLearningCardPositioner : public CardSlots, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    SETTING(float, cardPositionScale, 1, "how far the rows stand apart");
    SETTING(float, cardAngle, 22, "degrees from one column to the next");

private:
    size_t SlotCount() const override { return 12; }
    glm::vec2 SlotPlace(size_t slot) const override;
    void PlaceInHeadset(Rectangle& card, size_t slot) const override;
    /// The column of a place, counted from the middle; may be a half.
    float Column(size_t slot) const;
};

/// Gives the menu two rows of six cards.
class TeskMenuSettings : public Component {
public:
    void Awake() override;
};

} // namespace lumora
