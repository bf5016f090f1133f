#pragma once

#include "engine/base/Failure.h"

#include <string>
#include <string_view>

namespace lumora {

/// Tells the author of the open tour that a part of it is left out, and why. The report, the author's log and the debug
/// panel add the place. `kind` is what authors call the part, such as "video"; its id and its file's address may be
/// empty. Where only the internet is missing, or every name on it, nothing is said.
void TellAuthor(std::string_view kind, std::string_view id, std::string_view address, const Failure& failure);
/// The same for those who have their own way to tell a sentence.
void TellAuthor(std::string_view kind, std::string_view id, std::string_view address, const Failure& failure,
                void (*tell)(const std::string& mistake));
void TellAuthor(std::string_view kind, std::string_view id, std::string_view address, std::string_view reason);

} // namespace lumora
