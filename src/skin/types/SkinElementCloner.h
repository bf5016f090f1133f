#pragma once

#include "engine/ui/Rectangle.h"
#include "skin/elements/SkinElementClone.h"
#include "skin/elements/SkinElementSubComponent.h"
#include "skin/reading/TreeBuild.h"
#include "skin/types/CloneLayout.h"
#include "skin/types/CloneSources.h"

#include <optional>
#include <string>
#include <vector>

#include <pugixml.hpp>

namespace lumora {

/// Repeats the elements in it for each row of a table, or for the tour's nodes, floor plans or languages.
class SkinElementCloner : public SkinElementSubComponent {
public:
    /// Reads what it is to show. A TreeBuild then makes the clones, whose elements become its element's children.
    void BuildCloner();
    /// Without its elements; null after the last one.
    Object* CreateNextClone();
    /// The first of the elements that each clone gets.
    pugi::xml_node Look() const { return look; }
    void InitElement() override;
    void OnChildrenReady() override;
    void UpdateSize(float width, float height) override;
    glm::vec2 GetContentSize() const override;

    /// Tags with "|" between them, all of which a node must have; "_nop_" empties the cloner. Many clones take
    /// several frames, as far as no action can tell.
    bool SetValue(const std::string& tags, const std::string&) override;
    std::vector<CloneItem> tableItems;
    /// It shows these from now on, whatever its source and tags were.
    void SetTable(std::vector<CloneItem> rows, bool draggable = false);
    /// At once.
    void RebuildClones();
    /// Before an action looks for elements: cloners that are still making one with such an id finish now.
    static void FinishRebuilds(const std::function<bool(std::string_view id)>& isWanted);
    const std::vector<Ref<SkinElementClone>>& Clones() const { return clones; }
    int CloneCount() const { return int(clones.size()); }

    /// How many stand in a line of a grid, in the author's unit.
    void SetClonerRepeat(int rawValue);
    int clonerRepeatDefault = 1;
    /// A single row or column shows as many as fit into the parent.
    void PageNext();
    void PagePrevious();

    /// Whether the user may drag its clones into another order.
    bool Draggable() const;
    bool Horizontal() const { return layout.Horizontal(); }
    /// Puts all clones into their places, in the order of their objects.
    void RepositionAllClones();
    /// Hides the clones that are far from what a scroll area shows, so that they cost nothing.
    void KeepNear(const Rectangle& viewport);

private:
    std::vector<std::string> FilterTags() const;
    void ListClones();
    SkinElementCloner* Outer() const;
    /// Counts objects that came or went, here and in the cloners around it; gives what the outermost one has now.
    int Count(int objects);
    void GiveUp();
    void DestroyClones();
    /// False when there is nothing to do for now.
    bool BeginRebuild();
    /// False when it is done.
    bool Rebuild(bool atOnce);
    void TakeClones();
    void ShareOrder();
    void AutoSizeClones();
    void ResolveClonerRepeat();
    void UpdatePagination();
    /// Of a single row or column: how far its clones are moved, so that the first one that is shown leads.
    glm::vec2 PageOffset(const std::vector<CloneLayout::Place>& places) const;
    float GetCorrection() const;
    void LayOut();

    std::vector<Ref<SkinElementClone>> clones;
    /// Those that are still to be made, the next one last.
    std::vector<CloneValues> listed;
    pugi::xml_node look;
    int objectsInClone = 0, objectsInAll = 0;
    /// Cloners in it went beyond all limits: it stays empty.
    bool overgrown = false;
    /// What is left of a rebuild.
    TreeBuild rebuild;
    RoutineHandle slices;
    CloneLayout layout;
    std::string clonerFilterTags;
    int clonerRepeatRaw = 1;
    int clonerStartItem = 0, clonerFitsItems = 0;
    float centerOffset = 0;
    /// Its elements have taken their places, and so have those of its clones.
    bool placed = false, rebuilding = false;
    /// Its clones hold cloners, which may reach anywhere.
    bool nests = false;
    /// In its own units, when it last looked.
    std::optional<Rect> lastNear;
};

} // namespace lumora
