#pragma once

#include <string>
#include <string_view>

namespace lumora {

// Addresses are web ones, "file://" with a plain path, "storage://" and "storageext://" for the content folders of
// whichever device reads them, "customtours://" for what lies beside the list of featured tours, and relative ones.
// A tour reaches no local file outside its own folder and the content folders, and one from the web none by
// "file://": the answer is empty then, and the log says so.

/// An address that can be fetched. `path` is the folder of the tour that names it, with its last "/".
std::string FullUrl(std::string_view url, std::string_view path);
/// The plain path of a local address; a web address is returned as it is.
std::string GetLocalUrl(std::string_view url);
/// The address in a form that other devices understand. Addresses outside the content folders are returned as they are.
std::string GetUniversalUrl(std::string_view url);
/// The path in the form that users know.
std::string GetUserPath(std::string_view path);

bool IsWebAddress(std::string_view url);
/// The first XML file that a page names in quotes, which is its tour. Empty when there is none.
std::string XmlFileNamedIn(std::string_view page);

/// Scheme, host, port and folder, without the last "/".
std::string GetBasePath(std::string_view url);
/// The host alone; empty when there is none.
std::string GetMainAddress(std::string_view url);
/// Up to the last "/"; without one, the whole text.
std::string RemoveFilenameFromUrl(std::string_view url);
/// The value behind "?name=", "&name=" or "#name=".
std::string GetUrlParameter(std::string_view url, std::string_view name);
/// The ending in lower case, without the dot.
std::string GetFileType(std::string_view url);

/// Whether the address names a local file that does not exist.
bool LocalFileMissing(std::string_view url);
/// Whether a path stays within `basePath`, with links followed. Relative paths begin there.
bool IsPathAllowed(std::string_view path, std::string_view basePath);
/// The name without letters that some systems forbid in file names.
std::string RemoveInvalidFileNameChars(std::string_view name);
/// The text without byte-order marks at its start, and without white space around it.
std::string RemoveBOM(std::string_view text);

} // namespace lumora
