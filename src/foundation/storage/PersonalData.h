#pragma once

#include <string>
#include <string_view>

namespace lumora {

/// A tour may show who its viewer is, but may not put that into a web address unless the viewer has consented.
class PersonalData {
public:
    /// Whatever hands a tour the device's id, a name or an e-mail address passes it through here.
    static std::string Lend(std::string value);
    /// False, with a line in the log, for an address that holds something lent. Any thread.
    static bool MayLeave(std::string_view address);
    /// On consent. Not between tours: one can hand what it knows to the next.
    static void Forget();
};

} // namespace lumora
