#pragma once

#include <optional>

class QWidget;

enum class ToBook { Current, All };

/// Which internal documents are to be booked; `onlyCurrent` when the list has no other. Nothing: none, after all.
std::optional<ToBook> askWhatToBook(bool onlyCurrent, ToBook proposed, QWidget *parent);
