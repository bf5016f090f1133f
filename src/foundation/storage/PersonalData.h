#pragma once

#include <string>
#include <string_view>

namespace lumora {

/// A tour may show who its viewer is. Unless the viewer has consented, it can neither find that out nor tell anybody.
class PersonalData {
public:
    /// Seals the device's id, a name or an e-mail address for a tour. Every such value must pass through here.
    static std::string SealForTour(std::string_view value);
    /// False, with a line in the log, when such a value stands in the address, or stood there before UnsealAddress. Any
    /// thread.
    static bool MayLeave(std::string_view address);
};

} // namespace lumora
