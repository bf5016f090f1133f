#include "engine/base/Event.h"

#include "engine/base/Log.h"

namespace lumora::detail {

void LogListenerError() { Log::Caught("Event.Invoke"); }

} // namespace lumora::detail
