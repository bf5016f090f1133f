#pragma once

#include "engine/base/HelperProgram.h"
#include "engine/models/ReaderWire.h"

#include <stop_token>
#include <variant>

namespace lumora {

/// Has a separate program read a model: FBX, glTF, OBJ, STL, PLY, 3MF or COLLADA. That program ends with this object.
/// For workers, one at a time: the calls wait without holding up other jobs, and throw std::runtime_error with the
/// reason.
class ModelReader : ReaderWire {
public:
    ~ModelReader() { End(); }

    /// The model, or the name of another file that the reader needs.
    using Answer = std::variant<ModelData, std::string>;
    /// The name's ending tells the format.
    Answer Begin(const std::string& name, const std::string& file, std::stop_token stop = {});
    /// Sends the file that was asked for; an empty text when there is none.
    Answer Supply(const std::string& file, std::stop_token stop = {});

private:
    void Start();
    void End();
    void Write(const char* bytes, size_t count) override;
    void Read(char* bytes, size_t count) override;
    void WaitFor(short what) const;

    HelperProgram program;
    int line = -1;
    std::stop_token stopping;
};

} // namespace lumora
