#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// Puts the cards of a page into their places. An edition may bring its own: AppSettings::menuCardPositioner.
class ICardPositioner {
public:
    /// So many cards are about to come.
    virtual void PrepareLayout(int count) = 0;
    /// Also gets what stands for an empty list, which is named "EmptyCard".
    virtual void AddCard(Object& card) = 0;
    /// Destroys it; the others keep their places.
    virtual void RemoveCard(Object& card) = 0;
    virtual void ResetCards() = 0;

protected:
    ~ICardPositioner() = default;
};

} // namespace lumora
