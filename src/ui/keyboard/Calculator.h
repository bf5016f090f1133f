#pragma once

#include <string>

namespace lumora {

/// A desk calculator of eight digits: it works from left to right, with one pending operator and one memory. What is
/// too large or no number shows as such, and the next digit begins anew.
class Calculator {
public:
    enum class Operation { None, Plus, Times, Minus, Divide };

    void NumberPressed(int digit);
    void DotPressed();
    /// Settles what is pending first.
    void OperatorPressed(Operation next);
    /// Once more: the same operation with the same number again.
    void EqualsPressed();
    void PercentPressed() { TakeResult(Value() / 100); }
    void SqrtPressed();
    void PMPressed();
    /// Clears the entry only.
    void CPressed();
    /// Clears everything, the memory too.
    void CEPressed() { *this = {}; }
    void MPlusPressed() { Remember(memory + Value()); }
    void MMinusPressed() { Remember(memory - Value()); }
    void MRPressed() { TakeResult(memory); }
    void MCPressed() { memory = 0; }

    const std::string& Output() const { return output; }
    bool HasMemory() const { return memory != 0; }
    static std::string FormatNumber(double value);

private:
    void Settle();
    void TakeResult(double value);
    void Remember(double value);
    /// What the display stands for, with all its digits; and as it reads.
    double Value() const { return showsTotal ? total : number; }
    double Shown() const;

    std::string output = "0";
    double total = 0, number = 0, memory = 0;
    Operation operation = Operation::None;
    /// The next digit begins an entry; "=" was the last to settle; the display shows the total.
    bool newNumber = true, lastEquals = false, showsTotal = false;
};

} // namespace lumora
