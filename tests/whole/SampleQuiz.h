#pragma once

#include "engine/base/Files.h"
#include "whole/Program.h"

namespace lumora {

/// The sample quiz, "the keeper's test": six questions in four nodes, worth 12 points. 8 points are enough to pass.
struct SampleQuiz {
    static std::string Folder() { return (Folders::Assets() / "tours" / "the-keepers-test").string(); }

    /// The answers in the order of the tour. They are worth 1, 2, 2, 2, 2 and 3 points.
    Json answers = {{"node1|Flashes", {"sneeze"}},
                    {"node2|Steps", {"327"}},
                    {"node2|Leaflet", {"turn", "litter", "socks"}},
                    {"node3|Species", {"cat"}},
                    {"node3|Gardener", {"Bench"}},
                    {"node4|Duties", {"sky", "climb", "lamp", "tea"}}};

    /// Extends the program's arguments, so that it gives these answers in each node that it shows. The report then
    /// contains "answered", "resumed" and "ended".
    std::vector<std::string> Words(const Program& program, std::vector<std::string> words) const {
        WriteFile(program.folder / "answers.json", WriteJson(answers));
        words.insert(words.end(), {"--answers", "answers.json", "--report", "report.jsonl", Folder()});
        return words;
    }
};

} // namespace lumora
