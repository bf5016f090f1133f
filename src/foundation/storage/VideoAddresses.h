#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace lumora {

/// How a film's picture holds its opacity and the pictures of both eyes.
enum class AlphaPacking { None, LeftRight, TopBottom };
enum class StereoPacking { Mono, LeftRight, TopBottom };

struct MediaReference {
    std::string address;
    AlphaPacking alpha = AlphaPacking::None;
    StereoPacking stereo = StereoPacking::Mono;
};

/// Reads the packing from the end of the file's name: "_alr" and "_atb" for opacity; "_lr" and "_tb" for the eyes of a
/// film whose name holds "_180" or "_360".
MediaReference CreateMediaReference(std::string_view url);

/// Whether an address leads to a film on YouTube or Vimeo.
bool IsVideoService(std::string_view url);

/// Takes user and password out of a secure address and puts them into the request's headers.
std::string SetVideoCredentials(std::string_view url, std::vector<std::pair<std::string, std::string>>& headers);

} // namespace lumora
