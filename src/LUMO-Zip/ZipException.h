#pragma once

#include <stdexcept>
#include <string>

namespace lumora {

enum class ZipErrorKind {
    None,
    NotFound,
    InvalidArchive,
    Corrupt,
    EncryptedNotSupported,
    UnsupportedCompression,
    UnsupportedZip64Layout,
    UnsafeEntryPath,
    EntryNotFound,
    Io,
    /// Another player is unpacking into the same folder.
    InUse,
    Cancelled,
    Unexpected
};

/// The text is a reason that can be shown to users.
struct ZipException : std::runtime_error {
    ZipException(ZipErrorKind kind, const std::string& reason) : std::runtime_error(reason), Kind(kind) {}
    ZipErrorKind Kind;
};

} // namespace lumora
