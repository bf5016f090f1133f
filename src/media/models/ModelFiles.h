#pragma once

#include "engine/net/Address.h"
#include "engine/scene/Routine.h"

#include <map>
#include <string>
#include <vector>

namespace lumora {

/// A model's file and the files that it names. They lie in its folder or below, or with it in a zip archive. Whatever a
/// name says, no other file is read.
class ModelFiles {
public:
    using Bytes = std::shared_ptr<const std::string>;

    /// Fetches the model's own file. Throws Failed.
    Routine Open(Address address);
    std::string mainName;
    Bytes mainFile;

    /// Gives an empty file when there is none, and adds its name to `missing`.
    Routine Fetch(std::string name, Bytes* file);
    std::vector<std::string> missing;

private:
    using Archive = std::map<std::string, Bytes>;
    static Archive Unpack(const std::string& zip);
    void FindModelInArchive();
    Bytes FindInArchive(const std::string& name) const;

    Address ownAddress;
    /// The path of the model's folder in the archive, with its last "/".
    std::string folder;
    /// The files by their names in lower case.
    Archive archive;
    size_t fetchedBytes = 0;
};

} // namespace lumora
