#pragma once

#include <QDate>

/// What to do when a new period meets an earlier one that has no end yet: follows the refusal. "" for any other one.
QString howToEndPeriod(QDate from, QDate to, QDate newFrom);
