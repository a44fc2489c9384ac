#pragma once

#include "settlements/letterkinds.h"

class QMenu;
class QWidget;

/// Asks for the day and terms, then writes the letters of that kind that these items call for, and shows them. Answers
/// whether there were any. The working date is proposed, or that of the last payment which an interest
/// note charges for.
bool writeLetters(LetterKind kind, const SettlementItems &items, QWidget *parent);

/// An entry for each kind of letter.
void addLetters(QMenu &menu, const std::function<void(LetterKind)> &write);
