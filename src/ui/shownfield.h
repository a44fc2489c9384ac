#pragma once

#include <QString>

class DataSource;
class QWidget;

/// A value on an entry page that is only looked at: it can be copied, but takes neither Tab nor typing.
QWidget *shownField(DataSource &source, const QString &field);
QWidget *checkDigitsField(DataSource &source, const QString &field); ///< such a one, beside a bank account
