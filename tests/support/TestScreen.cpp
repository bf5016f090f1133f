#include "support/TestScreen.h"

#include <fmt/format.h>

#include <arpa/inet.h>
#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <csignal>
#include <fstream>

namespace lumora {

TestScreen::TestScreen(int width, int height) {
    // The X server chooses a free number and reports it when it is ready.
    int ends[2];
    if (pipe(ends) != 0) throw std::runtime_error("no pipe");
    std::string number = std::to_string(ends[1]), place = folder.Get().string(),
                size = fmt::format("{}x{}x24", width, height);
    // The server ends with the test, even if the test is killed.
    const char* words[] = {"setpriv",   "--pdeathsig", "TERM",       "Xvfb",     "-displayfd", number.c_str(),
                           "-nolisten", "tcp",         "-nocursor",  "-noreset", "-fbdir",     place.c_str(),
                           "-screen",   "0",           size.c_str(), nullptr};
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_addopen(&files, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
    int failure = posix_spawnp(&process, words[0], &files, nullptr, const_cast<char**>(words), environ);
    posix_spawn_file_actions_destroy(&files);
    close(ends[1]);
    name = ":";
    for (char letter; !failure && read(ends[0], &letter, 1) == 1 && letter != '\n';) name += letter;
    close(ends[0]);
    if (name == ":") throw std::runtime_error("Xvfb does not start");
}

TestScreen::~TestScreen() {
    if (process && kill(process, SIGTERM) == 0) waitpid(process, nullptr, 0);
}

glm::ivec3 TestScreen::Pixel(int x, int y) const {
    // The server stores its screen in an XWD file: a header of numbers, colours of 12 bytes each, then the rows.
    std::ifstream file(folder / "Xvfb_screen0", std::ios::binary);
    std::array<uint32_t, 25> header{};
    file.read(reinterpret_cast<char*>(header.data()), sizeof header);
    uint32_t headerSize = ntohl(header[0]), bytesPerRow = ntohl(header[12]), colours = ntohl(header[19]);
    file.seekg(headerSize + 12 * colours + uint32_t(y) * bytesPerRow + 4 * uint32_t(x));
    int blue = file.get(), green = file.get(), red = file.get();
    return {red, green, blue};
}

} // namespace lumora
