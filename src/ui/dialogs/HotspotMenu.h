#pragma once

#include "ui/dialogs/DialogPanel.h"

#include <string>
#include <vector>

namespace lumora {

/// The menu in a tour: all its places, ten on a page, and the ways out.
class HotspotMenu : public Component {
public:
    /// Makes the closed panel "TourDialog" with all its contents.
    static DialogPanel& BuildDialog(Rectangle& canvas);
    /// Closes the menu on all devices of a session where it is open: it would cover things that a click beside it
    /// opens.
    static void GiveWay();

    /// Reads the places of the open tour, and turns to the first page.
    void BuildMenu();
    void NextPage();
    void PreviousPage();
    void HideMenu();
    int CurrentPage() const { return currentPage; }
    void ShowPage(int page);
    int TotalPages() const;
    void LateUpdate() override;

private:
    static constexpr int itemsPerPage = 10;
    struct Place {
        std::string nodeId, title;
        bool visited = false;
    };
    /// A button of the page, for whichever place it shows now.
    struct Slot {
        Look::ButtonParts parts;
        Ref<Object> hereSign;
    };
    void BuildHeader(Rectangle& panel);
    void BuildList(Rectangle& panel);
    void BuildFooter(Rectangle& panel);
    void FitWidth(float screen);
    void ShowMenu();
    void ShowPlace(Slot& slot, const Place* place);
    void TurnPage(int by, std::string_view method);
    void LeaveMenu();
    void ActivateHotspot(int slot);

    std::vector<Place> places;
    int currentPage = 0;
    std::vector<Slot> slots;
    Ref<DialogPanel> dialog;
    Ref<Label> placeCount, tourTitle, pageTitle;
    Ref<Object> pagePanel, buttonMenu;
    Ref<GridLayout> list;
    Ref<LineLayout> footer;
};

} // namespace lumora
