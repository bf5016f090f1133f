#include "ui/widgets/Calculator.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <cmath>

namespace lumora {

/// First as sums show them, then as people type them into a text.
static constexpr std::pair<std::string_view, Calculator::Operation> operators[] = {
    {"+", Calculator::Operation::Plus},   {"-", Calculator::Operation::Minus}, {"×", Calculator::Operation::Times},
    {"÷", Calculator::Operation::Divide}, {"*", Calculator::Operation::Times}, {"x", Calculator::Operation::Times},
    {"/", Calculator::Operation::Divide}, {":", Calculator::Operation::Divide}};

static std::string WithDecimals(double value, int most) {
    std::string text = fmt::format("{:.{}f}", value, most);
    if (most > 0) text.erase(text.find_last_not_of('0') + 1);
    if (text.ends_with('.')) text.pop_back();
    return text == "-0" ? "0" : text;
}

std::string Calculator::FormatNumber(double value) {
    if (std::isinf(value)) return value < 0 ? "-Infinity" : "Infinity";
    if (std::isnan(value)) return "NaN";
    if (std::abs(value) > 99'999'999) return WithDecimals(value, 0);
    return std::abs(value) >= 1 ? fmt::format("{:.8g}", value) : WithDecimals(value, 7);
}

double Calculator::Shown() const {
    double value = 0;
    std::from_chars(output.data(), output.data() + output.size(), value);
    return value;
}

void Calculator::Read(std::string_view typed) {
    constexpr std::string_view digits = "0123456789.";
    const std::string before = Sum();
    if (typed == before) return;
    // A result has more digits than it shows: 10÷3 is 3.3333333, and that times 3 is 10.
    bool goesOn = !before.empty() && typed.starts_with(before) && digits.find(typed[before.size()]) == digits.npos;
    if (goesOn)
        typed.remove_prefix(before.size());
    else
        CPressed();
    while (!typed.empty()) {
        // A minus belongs to its number at the beginning, and in "3×-5"; in "3×-", it takes the other operator's place.
        bool hasSign =
            typed.starts_with('-') && (awaitsEquals ? showsTotal && typed.find_first_of(digits) == 1 : output.empty());
        size_t end = std::min(typed.size(), typed.find_first_not_of(digits, hasSign));
        auto next = std::ranges::find_if(operators, [&](auto& known) { return typed.starts_with(known.first); });
        if (end > 0) {
            Enter(typed.substr(0, end));
        } else if (next != std::end(operators)) {
            OperatorPressed(next->second);
            end = next->first.size();
        } else {
            return;
        }
        typed.remove_prefix(end);
    }
}

std::string Calculator::Sum() const {
    if (!std::isfinite(Value())) return {};
    if (!awaitsEquals) return output;
    constexpr double mostDigits = 14; // of which a double is sure
    int decimals = int(mostDigits - std::min(mostDigits, std::log10(std::abs(total) + 1)));
    auto sign = std::ranges::find(operators, operation, &std::pair<std::string_view, Operation>::second);
    return WithDecimals(total, decimals) + std::string(sign->first) + (showsTotal ? "" : output);
}

void Calculator::Finish() {
    if (!awaitsEquals) return;
    if (showsTotal) {
        operation = Operation::None;
        number = total;
    }
    EqualsPressed();
}

void Calculator::Enter(std::string_view digits) {
    output = digits;
    number = Shown();
    newNumber = showsTotal = false;
}

void Calculator::NumberPressed(int digit) {
    constexpr int mostDigits = 8;
    std::string before = newNumber || output == "0" ? "" : output;
    auto digits = std::ranges::count_if(before, [](char letter) { return letter != '-' && letter != '.'; });
    if (digits < mostDigits) Enter(before + char('0' + digit));
}

void Calculator::DotPressed() {
    std::string before = newNumber ? "0" : output;
    if (before.find('.') == before.npos) Enter(before + '.');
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

void Calculator::PercentTyped() {
    number = Value() / 100;
    showsTotal = false;
}

void Calculator::SqrtPressed() { TakeResult(std::sqrt(Shown())); }

void Calculator::PMPressed() {
    bool entering = !newNumber;
    TakeResult(-Shown());
    newNumber = !entering;
}

void Calculator::CPressed() {
    double kept = memory;
    *this = {};
    memory = kept;
}

void Calculator::CEPressed() {
    TakeResult(0);
    output.clear();
    showsTotal = awaitsEquals;
    if (std::exchange(lastEquals, false)) operation = Operation::None; // what is cleared has no part in the next sum
}

void Calculator::Remember(double value) {
    memory = value;
    newNumber = true;
}

} // namespace lumora
