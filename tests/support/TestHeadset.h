#pragma once

#include "engine/graphics/Image.h"
#include "support/TemporaryFolder.h"
#include "support/TestPaths.h"
#include "support/runtime/HeadsetRoom.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <cstring>
#include <stdexcept>

namespace lumora {

/// A headset behind the system's OpenXR loader, with our own test runtime that is as strict as a real one. This process
/// uses it from now on; for another process, see `Manifest`. Tests move and watch it through `room`.
class TestHeadset {
    const TemporaryFolder folder;

public:
    TestHeadset() : room(MakeRoom()) {
        WriteFile(Manifest(), R"({"file_format_version": "1.0.0", "runtime": {"library_path": ")" +
                                  std::string(TestPaths::runtime) + R"("}})");
        setenv("XR_RUNTIME_JSON", Manifest().c_str(), true);
    }
    ~TestHeadset() { munmap(&room, sizeof room); }

    Path Manifest() const { return folder / "runtime.json"; }

    /// An eye's picture in the last frame that was kept. 0 is the left eye.
    Image Picture(int eye) const {
        Image image(room.pictureSize.x, room.pictureSize.y);
        std::memcpy(image.pixels.data(), room.pictures[eye], image.pixels.size());
        return image;
    }
    /// The pixel at which an eye sees a point that is one metre ahead of it and this far to the right and up.
    glm::ivec2 PixelOf(int eye, glm::vec2 ahead) const {
        glm::vec4 edges = glm::tan(HeadsetRoom::angles[eye]);
        glm::vec2 min(edges.x, edges.w), max(edges.y, edges.z);
        return (ahead - min) / (max - min) * glm::vec2(room.pictureSize);
    }

    HeadsetRoom& room;

private:
    HeadsetRoom& MakeRoom() const {
        int file = open((folder / HeadsetRoom::fileName).c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
        bool sized = ftruncate(file, sizeof(HeadsetRoom)) == 0;
        void* memory = mmap(nullptr, sizeof(HeadsetRoom), PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
        close(file);
        if (!sized || memory == MAP_FAILED) throw std::runtime_error("no room for the test headset");
        return *new (memory) HeadsetRoom;
    }
};

} // namespace lumora
