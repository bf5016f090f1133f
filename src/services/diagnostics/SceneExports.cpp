/*
 * Produces two text files: a tree of scene objects and a list of number orders. For the tree,
 * ExportTree checks the root and Tree lets WriteNode go down from it, parents before children. For
 * the orders, Go hands a job to its file lane, and the recursion in PermuteFrom fills one string
 * that is then written at once.
 */
#include "services/diagnostics/SceneExports.h"

#include "engine/base/Log.h"
#include "engine/scene/MethodTable.h"
#include "engine/ui/Rectangle.h"
#include "foundation/storage/StorageManager.h"
#include "foundation/values/TimeTexts.h"

#include <set>

namespace lumora {

[[maybe_unused]] static const bool treeCanBeExported =
    MethodTable::Add<DebugTree>("ExportTree", [](DebugTree& tree, std::string_view) { tree.ExportTree(); });

static void WriteNode(const Object& node, int depth, bool includeInactive, std::string& text) {
    // Returning here leaves out the whole branch, including active children of an inactive node.
    if (!node.Active() && !includeInactive) return;
    std::string indent(size_t(2 * depth), ' ');
    text += indent + node.Name() + (node.Active() ? "" : " [INACTIVE]") + "\n";
    for (auto& component : node.Components())
        if (!dynamic_cast<const Rectangle*>(component.get()))
            text += fmt::format("{}  - {}\n", indent, component->Type().name);
    for (const Object* child : node.Children()) WriteNode(*child, depth + 1, includeInactive, text);
}

std::string DebugTree::Tree() const {
    std::string text = fmt::format("# Hierarchy Tree: {}\n# Exported at: {}\n\n", rootObject->Name(), GetDateTime());
    WriteNode(*rootObject, 0, includeInactive, text);
    return text;
}

void DebugTree::ExportTree() {
    if (!rootObject) return Log::Warning("[DebugTree] No root object assigned.");
    Path file = Folders::Data() / "DebugTree.txt";
    if (Failure error; !WriteFile(file, Tree(), &error))
        Log::Error("[DebugTree] {}", error);
    else
        Log::Info("[DebugTree] Exported to: {}", file.string());
}

/// Adds all orders of the numbers from `first` on. Equal numbers are not exchanged, since that would only repeat an
/// order.
static void PermuteFrom(std::vector<int>& numbers, size_t first, std::string& lines) {
    if (first + 1 >= numbers.size()) {
        for (int number : numbers) lines += std::to_string(number) + ",";
        lines.back() = '\n';
        return;
    }
    // The values already tried at position `first`. From 1, 1, 2 the second 1 is skipped at the
    // first place, which leaves three lines: 1,1,2 then 1,2,1 then 2,1,1.
    std::set<int> stoodHere;
    for (size_t i = first; i < numbers.size(); i++) {
        if (!stoodHere.insert(numbers[i]).second) continue;
        std::swap(numbers[first], numbers[i]);
        PermuteFrom(numbers, first + 1, lines);
        // Restores the order, so that the next round picks from the same arrangement and skips no
        // value wrongly.
        std::swap(numbers[first], numbers[i]);
    }
}

std::string Permutations::Permute(std::vector<int> numbers) {
    std::string lines;
    PermuteFrom(numbers, 0, lines);
    return lines;
}

void Permutations::Go() {
    // The path is read now, the orders are built in the job: 10! / 2^5 = 113400 lines of 20
    // characters.
    disk.Do([file = Path(StorageManager::preferredStoragePath) / "output.csv"] {
        WriteFileOrThrow(file, Permute({1, 1, 2, 2, 3, 3, 4, 4, 5, 5}));
    });
}

} // namespace lumora
