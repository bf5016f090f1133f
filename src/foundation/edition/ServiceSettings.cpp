/*
 * Holds one shared, changeable set of service settings, made at first use.
 */
#include "foundation/edition/ServiceSettings.h"

namespace lumora {

ServiceSettings& ServiceSettings::Get() {
    static ServiceSettings settings;
    return settings;
}

} // namespace lumora
