#pragma once

#include "editions/workshop/SmokeTest.h"
#include "editions/workshop/SvgRig.h"

#include <deque>
#include <memory>
#include <string>

namespace lumora {

/// Loads SVG pictures and shows them side by side in every way in which the program can show them, for a developer to
/// look at. They stay until the next run.
class SvgDisplaySmokeTest : public SmokeTest {
public:
    using SmokeTest::SmokeTest;
    void OnDisable() override { Clear(); }

    SETTING(glm::vec3, displayPosition, glm::vec3(-2000, 0, 0), "where the first one stands; metres");
    SETTING(std::string, svgUrl, "", "one more picture: a whole address or a path");
    SETTING(float, cellSize, 1, "the width of each; metres");
    SETTING(float, loadTimeoutSeconds, 10, "the longest time for loading one");

    std::vector<DeveloperCommand> Commands() override;
    void MoveRigInFrontOfCamera();
    /// Removes what the last run has made.
    void Clear();

protected:
    Routine RunTest() override;

private:
    struct Source {
        std::string name, address;
        AnimImageHandle handle;
        std::optional<ImageResult> image;
    };
    void CheckShaders();
    void CheckColours();
    void WriteSources();
    Routine Load(Source& source);
    void Check(bool ok, const std::string& text);

    std::unique_ptr<SvgRig> rig;
    std::deque<Source> sources;
    std::vector<Path> tempFiles;
};

} // namespace lumora
