#pragma once

#include "skin/elements/SkinElementClone.h"
#include "skin/elements/SkinElementSubComponent.h"
#include "skin/types/CloneLayout.h"
#include "state/tour/TourState.h"

#include <string>
#include <vector>

namespace lumora {

/// Repeats the elements in it for each row of a table, or for the tour's nodes, floor plans or languages.
class SkinElementCloner : public SkinElementSubComponent {
public:
    using CloneItem = TourSkinData::MenuTableItem;

    /// Makes the clones with their elements, which become its element's children. Before InitElement.
    void BuildCloner();
    void InitElement() override;
    void UpdateSize(float width, float height) override;
    glm::vec2 GetContentSize() const override;

    /// Tags with "|" between them, all of which a node must have; "_nop_" empties the cloner.
    bool SetValue(const std::string& tags, const std::string&) override;
    std::vector<CloneItem> tableItems;
    void RebuildClones();
    const std::vector<Ref<SkinElementClone>>& Clones() const { return clones; }
    int CloneCount() const { return int(clones.size()); }

    /// How many stand in a line of a grid, in the author's unit.
    void SetClonerRepeat(int rawValue);
    int clonerRepeatDefault = 1;
    /// Measures the clones anew, where they are as large as what is in them.
    void AutoSizeClones();
    /// A single row or column shows as many as fit into the parent.
    void PageNext();
    void PagePrevious();

    /// Whether the user may drag its clones into another order.
    bool Draggable() const;
    bool Horizontal() const { return layout.Horizontal(); }
    /// Puts all clones into their places, in the order of their objects.
    void RepositionAllClones();

private:
    void ReadTable();
    void CreateClones();
    void ResolveClonerRepeat();
    void UpdatePagination();
    void LayOut();
    float GetCorrection() const;
    glm::vec2 ParentSize() const;

    std::vector<Ref<SkinElementClone>> clones;
    CloneLayout layout;
    std::string clonerFilterTags;
    int clonerRepeatRaw = 1;
    int clonerStartItem = 0, clonerFitsItems = 0;
    bool rebuilding = false;
};

} // namespace lumora
