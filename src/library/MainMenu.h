#pragma once

#include "library/TourCard.h"
#include "ui/look/Look.h"

#include <vector>

namespace lumora {

/// The menu of tours: those opened in this run, those that come with the program, and those in the folder for tours.
/// It is seen whenever the program's state is Menu.
class MainMenu : public Component, public Singleton<MainMenu> {
public:
    static void Build();
    void Awake() override;
    void LateUpdate() override;

private:
    void BuildHeader(Rectangle& sheet);
    void BuildCards(Rectangle& sheet);
    void BuildPager(Rectangle& sheet);

    void Show();
    Routine FindTours();
    /// Beyond the last page comes the first one again.
    void ShowPage(int page);
    void ShowPageNumbers(int page, int pages);

    std::vector<TourXml> tours;
    std::vector<Ref<TourCard>> cards;
    Ref<Object> view, ground, room, pager, nothing;
    Ref<Rectangle> pageNumbers;
    Ref<Label> folder;
    RoutineHandle finding;
};

} // namespace lumora
