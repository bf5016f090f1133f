#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace lumora {

/// Records at this device: 48,000 samples a second, one channel. The microphone is open only while somebody listens.
class Microphone {
public:
    virtual ~Microphone() = default;
    /// False when there is no microphone, or the user does not allow it.
    virtual bool Open() = 0;
    virtual void Close() = 0;
    /// The samples that have come since the last call. Never waits.
    virtual std::vector<float> Read() = 0;
};

/// The system's usual microphone, or the one with the chosen name if it is there.
class SystemMicrophone : public Microphone {
public:
    explicit SystemMicrophone(std::string name = {}) : name(std::move(name)) {}
    ~SystemMicrophone() override { Close(); }
    bool Open() override;
    void Close() override;
    std::vector<float> Read() override;

private:
    std::string name;
    uint32_t device = 0;
};

} // namespace lumora
