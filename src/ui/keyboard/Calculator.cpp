#include "ui/keyboard/Calculator.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <cmath>

namespace lumora {

std::string Calculator::FormatNumber(double value) {
    if (std::isinf(value)) return value < 0 ? "-Infinity" : "Infinity";
    if (std::isnan(value) || std::abs(value) > 99'999'999) return "NaN";
    if (std::abs(value) >= 1) return fmt::format("{:.8g}", value);
    std::string text = fmt::format("{:.7f}", value);
    text.erase(text.find_last_not_of('0') + 1);
    if (text.ends_with('.')) text.pop_back();
    return text == "-0" ? "0" : text;
}

double Calculator::Shown() const {
    double value = 0;
    std::from_chars(output.data(), output.data() + output.size(), value);
    return value;
}

void Calculator::Begin(std::string_view shown, bool goesOn) {
    double kept = memory;
    *this = {};
    memory = kept;
    if (shown.empty() || shown.find_first_not_of("0123456789.-") != shown.npos) return;
    output = shown;
    number = Shown();
    newNumber = !goesOn;
}

void Calculator::NumberPressed(int digit) {
    constexpr int mostDigits = 8;
    auto digits = std::ranges::count_if(output, [](char letter) { return letter != '-' && letter != '.'; });
    bool leadingZero = digit == 0 && output == "0";
    if (!leadingZero) {
        if (std::exchange(newNumber, false))
            output.clear();
        else if (digits >= mostDigits)
            return;
        output += char('0' + digit);
    }
    number = Shown();
    showsTotal = false;
}

void Calculator::DotPressed() {
    if (std::exchange(newNumber, false)) output = "0";
    if (output.find('.') == output.npos) output += '.';
    number = Shown();
    showsTotal = false;
}

void Calculator::Settle() {
    switch (operation) {
    case Operation::None: total = number; break;
    case Operation::Plus: total += number; break;
    case Operation::Times: total *= number; break;
    case Operation::Minus: total -= number; break;
    case Operation::Divide: total /= number; break;
    }
    output = FormatNumber(total);
    newNumber = showsTotal = true;
}

void Calculator::OperatorPressed(Operation next) {
    awaitsEquals = true;
    // After "=" the next operation starts with the number on the display: the result, or a number that was entered
    // since.
    if (std::exchange(lastEquals, false)) {
        operation = Operation::None;
        number = Value();
    }
    if (!showsTotal) Settle();
    operation = next;
}

void Calculator::EqualsPressed() {
    Settle();
    lastEquals = true;
    awaitsEquals = false;
}

void Calculator::TakeResult(double value) {
    number = value;
    output = FormatNumber(number);
    newNumber = true;
    showsTotal = false;
}

void Calculator::SqrtPressed() { TakeResult(std::sqrt(Shown())); }

void Calculator::PMPressed() {
    bool entering = !newNumber;
    TakeResult(-Shown());
    newNumber = !entering;
}

void Calculator::CPressed() {
    TakeResult(0);
    if (std::exchange(lastEquals, false)) operation = Operation::None; // what is cleared has no part in the next sum
}

void Calculator::BackPressed() {
    if (newNumber) return;
    output.pop_back();
    if (!output.empty()) return void(number = Shown());
    number = total;
    output = FormatNumber(total);
    newNumber = showsTotal = true;
}

void Calculator::Remember(double value) {
    memory = value;
    TakeResult(Value());
}

} // namespace lumora
