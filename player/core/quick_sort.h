// The player's one sort. Scripts see the order in which it leaves equal elements, so it is always this
// quicksort: first element as pivot, equal ones passed over from both sides. That is quadratic on reversed
// and few-valued input; past a budget of comparisons the ranges still unsorted go on with a merge sort.
#pragma once

#include <bit>
#include <cstddef>
#include <span>
#include <utility>
#include <vector>

namespace player {

namespace quick_sort {

constexpr size_t kBudgetFactor = 50;  // comparisons allowed, in multiples of n log2 n

// Stable. Never leaves the range, however the comparison answers.
template <class Element, class Compare>
void MergeSort(std::span<Element> range, Compare& compare) {
    if (range.size() < 2) return;
    std::span<Element> left = range.first(range.size() / 2);
    std::span<Element> right = range.subspan(left.size());
    MergeSort(left, compare);
    MergeSort(right, compare);
    std::vector<Element> merged;
    merged.reserve(range.size());
    size_t i = 0;
    size_t j = 0;
    while (i < left.size() && j < right.size()) {
        merged.push_back(std::move(compare(left[i], right[j]) > 0 ? right[j++] : left[i++]));
    }
    while (i < left.size()) merged.push_back(std::move(left[i++]));
    while (j < right.size()) merged.push_back(std::move(right[j++]));
    for (size_t k = 0; k < merged.size(); ++k) range[k] = std::move(merged[k]);
}

template <class Element, class Compare>
void SortRange(std::span<Element> range, Compare& compare, size_t& budget) {
    while (range.size() > 1) {
        if (budget == 0) return MergeSort(range, compare);
        size_t i = 0;
        size_t j = range.size();
        size_t compared = 0;
        while (true) {
            ++i;
            while (i < range.size() - 1 && (++compared, compare(range[i], range[0]) <= 0)) ++i;
            --j;
            while (j > 0 && (++compared, compare(range[j], range[0]) >= 0)) --j;
            if (i >= j) break;
            std::swap(range[i], range[j]);
        }
        if (j != 0) std::swap(range[0], range[j]);
        budget -= compared < budget ? compared : budget;

        std::span<Element> left = range.first(j);
        std::span<Element> right = range.subspan(j + 1);
        bool leftIsSmaller = left.size() < right.size();
        SortRange(leftIsSmaller ? left : right, compare, budget);
        range = leftIsSmaller ? right : left;
    }
}

}  // namespace quick_sort

// compare(a, b): above 0 when a belongs after b, 0 when they are equal, below 0 when a belongs before b.
// Elements already in order are left alone after one comparison each.
template <class Element, class Compare>
void QuickSortHuge(std::span<Element> elements, Compare compare) {
    size_t i = 1;
    while (i < elements.size() && compare(elements[i - 1], elements[i]) <= 0) ++i;
    if (i >= elements.size()) return;
    size_t budget = quick_sort::kBudgetFactor * elements.size() * std::bit_width(elements.size());
    quick_sort::SortRange(elements, compare, budget);
}

}  // namespace player
