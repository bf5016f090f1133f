#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// Places the cards of a page. An edition may bring its own class: AppSettings::menuCardPositioner.
class ICardPositioner {
public:
    /// Called before this many cards are added.
    virtual void PrepareLayout(int count) = 0;
    /// Also called for the sign that replaces an empty list, which is named "EmptyCard".
    virtual void AddCard(Object& card) = 0;
    /// Destroys the card; the others keep their places.
    virtual void RemoveCard(Object& card) = 0;
    virtual void ResetCards() = 0;

protected:
    ~ICardPositioner() = default;
};

} // namespace lumora
