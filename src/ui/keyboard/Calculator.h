#pragma once

#include <string>
#include <string_view>

namespace lumora {

/// A desk calculator with eight digits. It works from left to right, with one pending operator and one memory. A result
/// that is too large or invalid shows as an error, and the next digit begins anew.
class Calculator {
public:
    enum class Operation { None, Plus, Times, Minus, Divide };

    /// Forgets the sum, but not the memory, and shows this number as its field does. `goesOn`: the next digit continues
    /// it.
    void Begin(std::string_view shown, bool goesOn);
    void NumberPressed(int digit);
    void DotPressed();
    /// First carries out the pending operation. Pressed again, another operator takes this one's place.
    void OperatorPressed(Operation next);
    /// Pressed again, this repeats the same operation with the same number.
    void EqualsPressed();
    /// Whether an operator was pressed, and no "=" since.
    bool AwaitsEquals() const { return awaitsEquals; }
    /// Whether no number has been entered since an operator or "=".
    bool ShowsTotal() const { return showsTotal; }
    void PercentPressed() { TakeResult(Value() / 100); }
    void SqrtPressed();
    void PMPressed();
    /// Clears the entry only.
    void CPressed();
    /// Takes back the last digit of the entry, and with its first one the whole entry.
    void BackPressed();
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
    /// The number on the display with all its digits, and the text that the display shows.
    double Value() const { return showsTotal ? total : number; }
    double Shown() const;

    std::string output = "0";
    double total = 0, number = 0, memory = 0;
    Operation operation = Operation::None;
    /// `newNumber`: the next digit begins an entry. `lastEquals`: "=" was pressed last. `showsTotal`: the display shows
    /// the total.
    bool newNumber = true, lastEquals = false, showsTotal = false, awaitsEquals = false;
};

} // namespace lumora
