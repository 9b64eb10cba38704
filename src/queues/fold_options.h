#pragma once

struct QueueOptions;
struct _tagJobSettings;

/// How the sheets are folded, punched and bound; without the pattern's name.
void TakeFoldOptions(_tagJobSettings& settings, const QueueOptions& options);
