#pragma once

#include <QStringList>
#include <string>
#include <vector>

/// The rows in sorted order. All texts of a column are compared in one way: as hexadecimal numbers (and so as whole
/// numbers) when each is one, else as decimal numbers or percentages, else as dates, else as texts without regard to
/// case. Empty texts come first; equal rows keep their order, also when descending.
std::vector<int> SortedRows(const QStringList& texts, bool ascending, const std::string& dateFormat);
