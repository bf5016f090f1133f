#pragma once

#include "engine/base/Files.h"

#include <string>
#include <string_view>

namespace lumora {

/// The failure behind one of the system's error numbers, after which a file was not written.
Failure WhyNotWritten(int number, const std::string& file);

/// Writes a file piece by piece beside the old one, whose place it takes in the end. Without `Commit` nothing is left,
/// also when the program is killed: until then the file has no name, where the disk can do that.
class FileWriter {
public:
    /// Makes the file's folder.
    explicit FileWriter(const Path& file, FileAccess access = FileAccess::Usual);
    ~FileWriter();
    FileWriter(const FileWriter&) = delete;
    FileWriter& operator=(const FileWriter&) = delete;

    /// After one failure, all further calls fail too.
    bool Write(std::string_view part);
    /// Waits until all is on the disk, which may take a while.
    bool Sync();
    /// Puts the new file in the old one's place. Quick after `Sync`, which it calls itself if nobody has.
    bool Commit();

    const Failure& Error() const { return error; }

private:
    bool Fail(int problem);
    void Close();

    Path name, target;
    /// The hidden name beside the old file, while there is one.
    Path fresh;
    Failure error;
    int file = -1;
    bool synced = false;
};

} // namespace lumora
