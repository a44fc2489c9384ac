#pragma once

#include <QDate>

/// Sets the days up to which the current firm's books and payments are closed; null opens them. Closing and opening are
/// rights of their own: throws, and changes neither, when the user's group lacks the one that is needed. The books are
/// closed at least as far as the payments.
void changeClosingDates(QDate general, QDate payments);

/// Throws when the user's group may not move a closing date so. For whoever writes firms otherwise, as imports do.
void checkClosingRights(QDate from, QDate to);

/// Takes over the closing dates that somebody set for the current firm on another computer.
void followClosingDates();
