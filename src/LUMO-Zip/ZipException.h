#pragma once

#include "engine/base/Failure.h"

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
    NoRoom,
    /// Another player is unpacking into the same folder.
    InUse,
    Cancelled,
    Unexpected
};

struct ZipException : Failed {
    ZipException(ZipErrorKind kind, std::string reason)
        : ZipException(kind, Failure{FailureKindOf(kind), std::move(reason)}) {}
    ZipException(ZipErrorKind kind, const Failure& failure) : Failed(failure), Kind(kind) {}
    static Failure::Kind FailureKindOf(ZipErrorKind kind) {
        switch (kind) {
        case ZipErrorKind::NotFound:
        case ZipErrorKind::EntryNotFound: return Failure::Kind::Missing;
        case ZipErrorKind::InvalidArchive:
        case ZipErrorKind::Corrupt:
        case ZipErrorKind::UnsafeEntryPath: return Failure::Kind::Damaged;
        case ZipErrorKind::EncryptedNotSupported: return Failure::Kind::Password;
        case ZipErrorKind::UnsupportedCompression:
        case ZipErrorKind::UnsupportedZip64Layout: return Failure::Kind::UnknownKind;
        case ZipErrorKind::NoRoom: return Failure::Kind::NoRoom;
        case ZipErrorKind::Io: return Failure::Kind::NotSaved;
        case ZipErrorKind::None:
        case ZipErrorKind::InUse:
        case ZipErrorKind::Cancelled:
        case ZipErrorKind::Unexpected: return Failure::Kind::Unknown;
        }
        return Failure::Kind::Unknown;
    }
    ZipErrorKind Kind;
};

} // namespace lumora
