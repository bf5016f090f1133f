#pragma once

#include "library/CardFace.h"
#include "library/TourCardReader.h"
#include "state/tour/TourLists.h"

#include <string>

namespace lumora {

/// A card for a tour in the menu: its picture, its name and a line about it. A click opens the tour. The star and the
/// bin show when the card is pointed at; a favourite's star always does.
class PreviewCard : public Component {
public:
    static constexpr glm::vec2 size = CardFace::size;
    /// The card's object is named after its tour, so that other devices find it wherever it is in their menu.
    static PreviewCard& Create(TourXml tour, Rectangle& parent, bool offersDeleting);

    void OnEnable() override;
    void Update() override;

    const TourXml& Tour() const { return tour; }
    /// The open tour's version, as TourFacts::stamp.
    static inline std::string openStamp;
    /// Reads the tour again if it has changed or could not be read.
    void Reload();

    // These calls are repeated on the other devices of a guided session.
    void ClickPlay();
    void SetFavorite(bool isFavorite);
    /// Asks whether to delete the tour, or closes that question. The answer is never repeated on other devices.
    void ToggleDelete();
    Event<> onDeleteConfirmed;

private:
    void BuildQuestion();
    void CloseQuestion();
    bool Attended() const;

    Routine Load();
    std::vector<Address> PictureAddresses() const;
    void ShowFacts();
    bool Locked() const;
    /// Leads back into the open tour, in the version that the card shows.
    void GoOn() const;
    void Mirror(std::string_view method, std::string_view parameter = {}) const;

    TourXml tour;
    TourFacts facts;
    /// The version of the tour whose picture is shown.
    std::string pictureStamp;
    RoutineHandle loading;
    CardFace face;
    /// Says why the tour can't be opened, or that it comes from the web.
    Ref<Label> sign;
    CardFace::Tool star, bin;
    Ref<Object> question;
    /// The question stands here only because the user whom this one watches has opened it.
    bool askedByWatched = false;
};

} // namespace lumora
