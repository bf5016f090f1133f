#pragma once

#include "engine/scene/Routine.h"

#include <map>
#include <string>
#include <vector>

namespace lumora {

/// A model's file and those that it names. They lie in its folder or below, or with it in a zip archive: whatever a
/// name says, nothing else is read.
class ModelFiles {
public:
    using Bytes = std::shared_ptr<const std::string>;

    /// Fetches the model's own file. Throws std::runtime_error with the reason.
    Routine Open(std::string address);
    std::string mainName;
    Bytes mainFile;

    /// An empty one when it is not there; its name is then among the `missing`.
    Routine Fetch(std::string name, Bytes* file);
    std::vector<std::string> missing;

private:
    using Archive = std::map<std::string, Bytes>;
    static Archive Unpack(const std::string& zip);
    void FindModelInArchive();
    Bytes FindInArchive(const std::string& name) const;

    /// An address, or a place in the archive; with its last "/".
    std::string folder;
    /// By their names in lower case.
    Archive archive;
    size_t fetchedBytes = 0;
};

} // namespace lumora
