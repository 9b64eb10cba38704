#pragma once

#include <functional>
#include <ranges>
#include <type_traits>

/// Whether an entry is the one that is meant. Null: none is.
template <class Entries>
using MeansEntry = std::type_identity_t<std::function<bool(const std::ranges::range_value_t<Entries>&)>>;

/// At which entry a list of choices begins: the one that the work at hand names, and only where it names none (null)
/// the last choice. -1: at none, since what is meant is gone, or it fits several; the operator chooses.
template <class Entries>
int Preselect(const Entries& entries, const MeansEntry<Entries>& named, const MeansEntry<Entries>& last) {
    const auto& isMeant = named ? named : last;
    int found = -1, place = 0;
    for (const auto& entry : entries) {
        if (isMeant && isMeant(entry)) {
            if (found >= 0) return -1;
            found = place;
        }
        ++place;
    }
    return found;
}
