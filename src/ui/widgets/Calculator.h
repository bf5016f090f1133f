#pragma once

#include <string>
#include <string_view>

namespace lumora {

/// A desk calculator with eight digits, and more where a result needs them. It works from left to right, with one
/// pending operator and one memory. An invalid result shows as an error, and the next digit begins anew.
class Calculator {
public:
    enum class Operation { None, Plus, Times, Minus, Divide };

    /// Takes over a sum as it is typed: "109×3". An operator behind the present one goes on from it.
    void Read(std::string_view typed);
    /// The sum as it is typed; empty for an error. What comes before the last operator is one number: "2+3×4" becomes
    /// "5×4".
    std::string Sum() const;
    /// Works the sum out. An operator at its end has no part in it.
    void Finish();
    /// The next digit begins a number in place of the one that is shown.
    void BeginNumber() { newNumber = true; }
    void NumberPressed(int digit);
    void DotPressed();
    /// First carries out the pending operation. Pressed again, another operator takes this one's place.
    void OperatorPressed(Operation next);
    /// Pressed again, this repeats the same operation with the same number.
    void EqualsPressed();
    void PercentPressed() { TakeResult(Value() / 100); }
    /// Alone, a typed "25%" is an answer in percent: it still shows 25, and counts as 0.25 in a sum that follows.
    void PercentTyped();
    void SqrtPressed();
    void PMPressed();
    /// Clears the sum, but not the memory.
    void CPressed();
    /// Clears the entry only.
    void CEPressed();
    void MPlusPressed() { Remember(memory + Value()); }
    void MMinusPressed() { Remember(memory - Value()); }
    void MRPressed() { TakeResult(memory); }
    void MCPressed() { memory = 0; }

    /// Whether an operator was pressed, and no "=" since.
    bool AwaitsEquals() const { return awaitsEquals; }
    std::string Output() const { return output.empty() ? "0" : output; }
    bool HasMemory() const { return memory != 0; }
    static std::string FormatNumber(double value);

private:
    void Enter(std::string_view digits);
    void Settle();
    void TakeResult(double value);
    void Remember(double value);
    /// The number on the display with all its digits, and the text that the display shows.
    double Value() const { return showsTotal ? total : number; }
    double Shown() const;

    std::string output;
    double total = 0, number = 0, memory = 0;
    Operation operation = Operation::None;
    /// `newNumber`: the next digit begins an entry. `lastEquals`: "=" was pressed last. `showsTotal`: the display shows
    /// the total.
    bool newNumber = true, lastEquals = false, showsTotal = false, awaitsEquals = false;
};

} // namespace lumora
