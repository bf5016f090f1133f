#pragma once

#include "engine/ui/Rectangle.h"
#include "skin/elements/SkinElementClone.h"
#include "skin/elements/SkinElementSubComponent.h"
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
    /// Makes the clones with their elements, which become its element's children. Before InitElement.
    void BuildCloner();
    void InitElement() override;
    void OnChildrenReady() override;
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
    void CreateClones();
    void CreateClone(CloneValues values, const pugi::xpath_node_set& look);
    void TakeClones();
    void AutoSizeClones();
    void ResolveClonerRepeat();
    void UpdatePagination();
    /// Of a single row or column: how far its clones are moved, so that the first one that is shown leads.
    glm::vec2 PageOffset(const std::vector<CloneLayout::Place>& places) const;
    float GetCorrection() const;
    void LayOut();

    std::vector<Ref<SkinElementClone>> clones;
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
