#pragma once

#include <QStringList>

class DataSource;
class FieldControls;
class QWidget;

/// A line of a block of amounts: its label, and a field for each heading. One with "=" in front is only shown; ""
/// leaves the place free.
struct AmountsLine {
    QString label;
    QStringList fields;
};

/// Amounts in columns under headings, as declarations have them: what is typed beside what follows from it.
QWidget *amountsBlock(FieldControls &fields, DataSource &source, const QString &title, const QStringList &headings,
                      const QList<AmountsLine> &lines);
/// Shows the lines of such a block that these labels begin, or leaves them out.
void showLines(QWidget &block, const QStringList &labels, bool shown);
