#pragma once

#include "foundation/ports/GuidedSession.h"
#include "library/MainMenuView.h"
#include "library/PreviewCard.h"

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// The menu of tours: its sections, their pages and cards. It shows while the program's state is Menu, and reads
/// nothing before that. Its lists are stored in TourLists.
class MainMenu : public Component, public Singleton<MainMenu> {
public:
    /// Makes everything that belongs to the library, but not the menu itself when an edition brings its own. Call this
    /// after the dialogs are made.
    static void Build();
    void Awake() override;
    void Update() override;
    void OnFocus(bool focused) override;
    void OnDestroy() override;

    /// Takes one of the names of TourLists::currentMenu; another name changes nothing.
    void ShowMenuItem(std::string_view menuName);
    void GetFeatured();
    void GetFavorites();
    void GetStorage();
    void GetOnline();
    void AddTour();
    /// Leaves the settings or the panel for adding, and shows the last list again. False when neither is open.
    bool LeavePanel();

    /// Shows the player's own tours and TourLists::xmlFilesFeatured, if their section is open.
    void LoadFeatured();
    /// Shows the current page of a list. Cards that are there already stay.
    void LoadPreviews(const TourList& list);
    /// Takes away cards, pages and panels.
    void ResetMenu();
    /// Also calls off a search for an address that would add a card.
    void RemoveCards();

    /// "AddTour" while that panel is open.
    static inline std::string currentInput;
    /// Finds the tour at a typed address or path and shows its card. The panel's status line shows the progress.
    /// `session` tells who has typed it.
    void HandleInput(std::string_view text, const SessionStatus& session);

private:
    void BindPositioner();
    void Show();
    void Hide();
    void Open(std::string_view section);
    void ShowSection();
    void StorageListed();
    void AskForFeatured();
    void RememberOpenTour();

    int PageSize() const;
    void TurnTo(int page);
    void ShowCards(const std::vector<const TourXml*>& tours);
    void ShowEmptyCard();
    void Delete(const std::string& address);
    Routine RequestTour(std::string address, SessionStatus session);

    Ref<MainMenuView> view;
    Ref<Object> positioner;
    std::vector<Ref<PreviewCard>> cards;
    Ref<Object> emptyCard;
    bool toldOfMissingFolder = false;
    /// The last section with cards.
    std::string lastSection;
    RoutineHandle pageRequest;
};

} // namespace lumora
