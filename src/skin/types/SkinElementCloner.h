#pragma once

#include "engine/pointers/Pointer.h"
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
class SkinElementCloner : public SkinElementSubComponent, public KeyRow {
public:
    /// Reads the values for the clones. A TreeBuild then makes them, and their elements become children of this
    /// element.
    void BuildCloner();
    /// Makes the next clone without its elements; null after the last one.
    Object* CreateNextClone();
    /// The first of the elements that each clone gets.
    pugi::xml_node Look() const { return look; }
    void InitElement() override;
    void OnChildrenReady() override;
    void UpdateSize(float width, float height) override;
    glm::vec2 GetContentSize() const override;

    /// Tags with "|" between them, all of which a node must have; "_nop_" empties the cloner. Many clones are made over
    /// several frames, as long as no action can notice that.
    bool SetValue(const std::string& tags, const std::string&) override;
    std::vector<CloneItem> tableItems;
    /// Shows these rows from now on, whatever the source and tags were before.
    void SetTable(std::vector<CloneItem> rows, bool draggable = false);
    /// Builds all clones anew at once.
    void RebuildClones();
    /// Call this before an action looks for elements: cloners that are still making one with such an id are finished at
    /// once.
    static void FinishRebuilds(const std::function<bool(std::string_view id)>& isWanted);
    const std::vector<Ref<SkinElementClone>>& Clones() const { return clones; }
    int CloneCount() const { return int(clones.size()); }
    /// A short menu is gone through with Tab alone.
    bool IsLong() const override { return CloneCount() > 10; }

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
    /// Call this when objects were made or removed, here and in the cloners around it. Returns the present number in
    /// the outermost cloner.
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
    /// For a single row or column: how far the clones are moved, so that the first visible one is at the start.
    glm::vec2 PageOffset(const std::vector<CloneLayout::Place>& places) const;
    float GetCorrection() const;
    void LayOut();

    std::vector<Ref<SkinElementClone>> clones;
    /// The clones that are still to be made, the next one last.
    std::vector<CloneValues> listed;
    pugi::xml_node look;
    int objectsInClone = 0, objectsInAll = 0;
    /// The cloners in this one exceeded all limits: it stays empty.
    bool overgrown = false;
    /// The steps that are left of a rebuild.
    TreeBuild rebuild;
    RoutineHandle slices;
    CloneLayout layout;
    std::string clonerFilterTags;
    int clonerRepeatRaw = 1;
    int clonerStartItem = 0, clonerFitsItems = 0;
    float centerOffset = 0;
    /// `placed`: this element and its clones have their places.
    bool placed = false, rebuilding = false;
    /// The clones contain cloners, whose size is not limited.
    bool nests = false;
    /// The visible part in the cloner's own units, when it was last checked.
    std::optional<Rect> lastNear;
};

} // namespace lumora
