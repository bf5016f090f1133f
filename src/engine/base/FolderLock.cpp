/*
 * Holds a `flock` on the folder itself, which the system drops when the handle closes.
 */
#include "engine/base/FolderLock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <thread>
#include <utility>

namespace lumora {

FolderLock::~FolderLock() {
    if (handle >= 0) close(handle);
}

bool FolderLock::Take(const Path& folder) {
    handle = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    // Only a lock held elsewhere counts as taken; other failures let the player go on.
    return handle < 0 || flock(handle, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
}

void FolderLock::Await(const Path& folder) {
    // At most 500 waits of 10 ms, about five seconds.
    for (int waits = 0; !Take(folder) && waits < 500; waits++) {
        close(std::exchange(handle, -1));
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
}

bool FolderLock::Share(const Path& folder) {
    bool alone = Take(folder);
    // Turns an exclusive lock into a shared one, or waits while another player's is exclusive.
    if (handle >= 0) flock(handle, LOCK_SH);
    return alone;
}

} // namespace lumora
