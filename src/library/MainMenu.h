#pragma once

#include "library/MainMenuView.h"
#include "library/PreviewCard.h"

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// The menu of tours: its sections, their pages and cards. It is seen whenever the program's state is Menu, and reads
/// nothing before that. What it lists and shows stands in TourLists.
class MainMenu : public Component, public Singleton<MainMenu> {
public:
    /// With all that belongs to the library; without the menu itself where an edition brings its own. After the
    /// dialogs.
    static void Build();
    void Awake() override;
    void OnDestroy() override;

    /// By one of the names of TourLists::currentMenu; another one changes nothing.
    void ShowMenuItem(std::string_view menuName);
    void GetFeatured();
    void GetFavorites();
    void GetStorage();
    void GetOnline();
    void AddTour();
    /// Leaves the settings or the panel for adding, for the list that was shown before. False when neither is open.
    bool LeavePanel();

    /// Shows the player's own tours and TourLists::xmlFilesFeatured, while their section is open.
    void LoadFeatured();
    /// Shows the current page of a list. Cards that stand there already stay.
    void LoadPreviews(const TourList& list);
    /// Takes away cards, pages and panels.
    void ResetMenu();
    /// Also those that an address is still being looked up for.
    void RemoveCards();

    /// "AddTour" while that panel is open.
    static inline std::string currentInput;
    /// Finds the tour at a typed address or path and shows its card; the panel's status line tells how it goes.
    void HandleInput(std::string_view text);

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
    Routine RequestTour(std::string address);

    Ref<MainMenuView> view;
    Ref<Object> positioner;
    std::vector<Ref<PreviewCard>> cards;
    Ref<Object> emptyCard;
    /// The last one with cards.
    std::string lastSection;
    RoutineHandle pageRequest;
};

} // namespace lumora
