#pragma once

#include "foundation/edition/EnumNames.h"

namespace lumora {

/// Whether a table has a row for each member, in their order: then a member's number is the place of its row.
template <class Row, size_t rows, class E> consteval bool HasRowForEach(const Row (&table)[rows], E Row::*member) {
    for (size_t number = 0; number < namesOf<E>.size(); number++) {
        bool hasRow = number < rows && table[number].*member == E(number);
        if (hasRow == namesOf<E>[number].empty()) return false;
    }
    return true;
}

} // namespace lumora
