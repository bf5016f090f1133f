#pragma once

#include "engine/scene/Object.h"

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

// Devices of a guided session name interface objects by these texts; Object::ScenePath() gives an object's own.

/// The active object at this path; else a hidden one below the first name. Null, with a line in the log, when there is
/// none.
Object* GetGameObjectByPath(std::string_view path);
/// The object at this path, hidden or not: null without a word when there is none.
Object* FindInScene(std::string_view path);
/// For the paths that an edition gives: they may name what is hidden at first.
Object* GetObjectForEdition(std::string_view path);
Component* GetComponentByPath(std::string_view path);

/// Shuffles the list in the same way on all devices of a session. `uniqueSeed` makes lists differ from each other. Base
/// seed 0: that of the session, else this device's own.
void ShuffleList(std::vector<std::string>& list, std::string_view uniqueSeed, int baseSeed = 0);
/// A seed for a whole session: from 1000 to 9998.
int GenerateSeed();

} // namespace lumora
