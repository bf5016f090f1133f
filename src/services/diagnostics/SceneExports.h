#pragma once

#include "engine/scene/Object.h"
#include "foundation/edition/SettingsClass.h"
#include "services/FileLane.h"

namespace lumora {

/// Writes all objects below one, with their components, to "DebugTree.txt" in the program's own folder.
class DebugTree : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    /// An EditionEvent can call it: {"target": "...", "component": "DebugTree", "method": "ExportTree"}
    void ExportTree();
    std::string Tree() const;

    SETTING(Ref<Object>, rootObject, {}, "the object whose tree is written");
    SETTING(bool, includeInactive, true, "also what is switched off");
};

/// Writes all orders of the numbers 1, 1, 2, 2, 3, 3, 4, 4, 5, 5 to "output.csv" among the tours, once it starts.
class Permutations : public Component {
public:
    void Start() override { Go(); }
    void Go();
    /// All orders of the numbers, a line each and without repetitions, beginning with the given one.
    static std::string Permute(std::vector<int> numbers);

private:
    FileLane disk;
};

} // namespace lumora
