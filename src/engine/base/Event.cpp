/*
 * Passes the type of a listener that threw to the log.
 */
#include "engine/base/Event.h"

#include "engine/base/Log.h"

namespace lumora::detail {

void LogListenerError(const std::type_info& listener) { Log::Caught("Event.Invoke", PlaceOf(listener)); }

} // namespace lumora::detail
