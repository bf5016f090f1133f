#pragma once

#include "engine/ui/Rectangle.h"
#include "foundation/edition/SettingsClass.h"
#include "library/ICardPositioner.h"

#include <vector>

namespace lumora {

/// Layouts of the menu's cards that have a place for each. In a headset they are as large as they are meant; on a
/// screen they are fitted into the room of the menu's own rows.
class CardSlots : public Component, public ICardPositioner {
public:
    /// The menu takes it from then on.
    void Awake() override;
    void PrepareLayout(int count) override { Choose(count); }
    /// To the first free place. What finds none is hidden.
    void AddCard(Object& card) override;
    void RemoveCard(Object& card) override { card.Destroy(); }
    void ResetCards() override;
    /// Places them anew when a headset was put on or the window has changed.
    void Update() override;

protected:
    virtual void Choose(int /*count*/) {}
    virtual size_t SlotCount() const = 0;
    /// Metres from the middle, on a flat wall.
    virtual glm::vec2 SlotPlace(size_t slot) const = 0;
    virtual void PlaceInHeadset(Rectangle& card, size_t slot) const;
    size_t CardCount() const;

private:
    void PlaceAll();
    glm::vec2 Room() const;

    /// Empty ones among them are free.
    std::vector<Ref<Rectangle>> cards;
    glm::vec2 placedIn{0};
};

/// A flat wall: three rows of three, or of two, three and two for a page of seven.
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

/// Two rows of up to six, in a bow around the viewer. They fill column by column.
class TeskLearningCardPositioner : public CardSlots, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    SETTING(float, cardPositionScale, 1, "how far the rows stand apart");
    SETTING(float, cardAngle, 22, "degrees from one column to the next");

private:
    size_t SlotCount() const override { return 12; }
    glm::vec2 SlotPlace(size_t slot) const override;
    void PlaceInHeadset(Rectangle& card, size_t slot) const override;
    /// Columns from the middle; halves, too.
    float Column(size_t slot) const;
};

/// Makes the menu's own rows two of six.
class TeskMenuSettings : public Component {
public:
    void Awake() override;
};

} // namespace lumora
