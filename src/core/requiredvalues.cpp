#include "core/requiredvalues.h"

#include "core/firstlines.h"
#include "core/messages.h"
#include "core/qztable.h"

/// "" when nothing is missing.
static QString missingText(const QString &place, RequiredValues values)
{
    QString missing;
    for (const RequiredValue &value : values)
        if (!value.given)
            missing += value.name.endsWith('.') ? '\r' + value.name : "- " + value.name + '\r';
    return missing.isEmpty() ? missing
                             : "Nieokreślone pola" + (place.isEmpty() ? place : " w " + place) + ":\r" + missing;
}

Error wrongField(const QString &column, const QString &text)
{
    Error error(text);
    error.field = column;
    return error;
}

void goOnOnlyIfConfirmed(const QString &question, const QString &column)
{
    if (confirmed(question))
        return;
    AbortError goesBack;
    goesBack.field = column;
    throw goesBack;
}

void goOnDespite(QStringList doubts)
{
    doubts.removeAll(QString());
    if (doubts.isEmpty())
        return;
    if (doubts.size() > 1)
        for (int i = 0; i < doubts.size(); ++i)
            doubts[i] = QString::number(i + 1) + ". " + doubts[i].replace("\r\r", "\r");
    goOnOnlyIfConfirmed(doubts.join("\r\r") + "\r\rKontynuować?");
}

QString doubtAbout(const QString &what, const QStringList &found, const QString &how)
{
    QStringList lines;
    for (const QString &one : found)
        lines << "- " + one;
    return lines.isEmpty() ? QString() : what + '\r' + firstLines(lines) + (how.isEmpty() ? how : "\r\r" + how);
}

void refuseWithout(const QString &place, RequiredValues values)
{
    if (const QString text = missingText(place, values); !text.isEmpty())
        throw Error(ErrorKind::FieldRequired, text);
}

void askWithout(const QString &place, RequiredValues values)
{
    if (const QString text = missingText(place, values); !text.isEmpty())
        goOnOnlyIfConfirmed(text + "\r\rKontynuować?");
}

/// The column of a value, which its window calls by its name or label.
static QString columnOf(const QzTable &row, const RequiredValue &value)
{
    const QString &name = value.field.isEmpty() ? value.name : value.field;
    if (const Field *field = row.findField(name))
        return field->name();
    const auto &fields = row.fields();
    const auto labelled = std::ranges::find_if(fields, [&](const auto &field) { return field->label() == name; });
    return labelled == fields.end() ? QString() : (*labelled)->name();
}

/// Checks for the table's window, which leads to the first one that is missing.
static void inWindow(const QzTable &row, RequiredValues values, void (*check)(const QString &place, RequiredValues))
{
    try {
        check("oknie " + row.outTableName(), values);
    } catch (Error &error) {
        for (const RequiredValue &value : values)
            if (!value.given && error.field.isEmpty())
                error.field = columnOf(row, value);
        throw;
    }
}

void refuseWithout(const QzTable &row, RequiredValues values)
{
    inWindow(row, values, refuseWithout);
}

void askWithout(const QzTable &row, RequiredValues values)
{
    inWindow(row, values, askWithout);
}
