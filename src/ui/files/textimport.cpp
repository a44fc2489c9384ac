#include "ui/files/textimport.h"

#include "base/errors.h"
#include "base/files.h"

/// Day, month and year in the order of the format, and as long as there where nothing separates them.
static QDate dateFrom(const QString &text, const TextImport &how)
{
    const QString format = how.dateFormat.toUpper().replace(u'R', u'Y');
    QStringList parts;
    QString order;
    for (const QChar c : format)
        if (QString("DMY").contains(c) && !order.endsWith(c))
            order += c;
    if (how.dateSeparator.isEmpty() || !text.contains(how.dateSeparator)) {
        for (const QChar c : order)
            parts.append(text.mid(format.indexOf(c), format.count(c)));
    } else {
        parts = text.split(how.dateSeparator);
    }
    const auto number = [&](QChar c) {
        bool isNumber = false;
        const int value = parts.value(order.indexOf(c)).toInt(&isNumber);
        return isNumber ? value : -1;
    };
    int year = number(u'Y');
    if (year >= 0 && year < 100)
        year += year < 50 ? 2000 : 1900;
    const QDate date(year, number(u'M'), number(u'D'));
    if (parts.size() != 3 || !date.isValid())
        throw SystemError(ErrorKind::InvalidDate, u'\'' + text + "' is not a valid date");
    return date;
}

/// The number with a point. The other sign of the two never stands for one: 1,234 is not 1.234.
static QString numberFrom(const Field &field, QString text, const QString &point)
{
    if (text.endsWith("zł", Qt::CaseInsensitive))
        text = text.chopped(2).trimmed();
    const QString plain = text;
    text.remove(u' ').remove(QChar::Nbsp);
    const bool foreign = text.contains(point == "," ? u'.' : u',');
    if (!point.isEmpty())
        text.replace(point, ".");
    bool isNumber = false;
    text.toDouble(&isNumber);
    if (!isNumber || foreign)
        throw SystemError(ErrorKind::InvalidFloat,
                          u'\'' + plain + "' is not a valid floating point value for field '" + field.label() + u'\'');
    return text;
}

QVariant valueOfText(const Field &field, const QString &text, const TextImport &how)
{
    if (text.isEmpty())
        return {};
    switch (field.type()) {
    case FieldType::Date:
        return dateFrom(text, how);
    case FieldType::Currency:
        return numberFrom(field, text, how.decimalPoint);
    case FieldType::Float:
        return numberFrom(field, text, how.decimalPoint).toDouble();
    default:
        return text;
    }
}

QStringList textFileLines(const QString &file, CodePage page)
{
    QStringList lines;
    for (QString &line : decode(readFile(file), page).replace("\r\n", "\n").replace(u'\r', u'\n').split(u'\n'))
        if (!line.trimmed().isEmpty())
            lines.append(std::move(line));
    return lines;
}
