/*
 * Recognises accounts with a venue by their catalogue's prefix, so "Venue7" counts too.
 */
#include "editions/zor/Tables.h"

#include "engine/base/Texts.h"

namespace lumora {

bool DB::Clients::HasVenue() const { return StartsWithIgnoringCase(catalog, "venue"); }

} // namespace lumora
