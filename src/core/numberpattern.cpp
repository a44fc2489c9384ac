// Number patterns of documents: "FV/000#/MM/RRRR".

#include "core/numbering.h"

namespace {

/// Takes a pattern apart: texts in quotes, the codes of `codes`, and single letters.
class Reader {
public:
    explicit Reader(const QString &pattern) : m_rest(pattern) { }

    bool atEnd() const { return m_rest.isEmpty(); }
    bool take(QStringView code)
    {
        if (!m_rest.startsWith(code))
            return false;
        m_rest = m_rest.mid(code.size());
        return true;
    }
    QString takeQuoted() ///< after the opening quote
    {
        const qsizetype end = m_rest.indexOf(u'"');
        const QString text = (end < 0 ? m_rest : m_rest.left(end)).toString();
        m_rest = end < 0 ? QStringView() : m_rest.mid(end + 1);
        return text;
    }
    QString takeNumber() ///< "000#", or nothing
    {
        qsizetype zeros = 0;
        while (zeros < m_rest.size() && m_rest[zeros] == u'0')
            ++zeros;
        if (zeros == m_rest.size() || m_rest[zeros] != u'#')
            return {};
        const QString number = m_rest.left(zeros + 1).toString();
        m_rest = m_rest.mid(zeros + 1);
        return number;
    }
    QChar takeOne()
    {
        const QChar one = m_rest.front();
        m_rest = m_rest.mid(1);
        return one;
    }

private:
    QStringView m_rest;
};

QString quoted(const QString &text)
{
    return text.isEmpty() ? text : u'"' + text + u'"';
}

} // namespace

bool countsByMonth(const QString &pattern)
{
    for (Reader reader(pattern); !reader.atEnd();) {
        if (reader.take(u"\""))
            reader.takeQuoted();
        else if (reader.take(u"MM"))
            return true;
        else
            reader.takeOne();
    }
    return false;
}

QString resolvedPattern(const QString &pattern, QDate date, const QString &userSymbol)
{
    const QString year = date.toString("yyyy");
    const QString month = date.toString("MM");
    QString number;
    QString texts[2]; // before and after the number
    Reader reader(pattern);
    while (!reader.atEnd()) {
        QString &text = texts[number.isEmpty() ? 0 : 1];
        if (reader.take(u"\"")) {
            text += reader.takeQuoted();
        } else if (reader.take(u"RRRR")) {
            text += year;
        } else if (reader.take(u"RR")) {
            text += year.right(2);
        } else if (reader.take(u"MM") || reader.take(u"MC")) {
            text += month;
        } else if (reader.take(u"$U")) {
            if (userSymbol.isEmpty())
                throw Error("Nie można określić numeru ze względu na nieokreślony symbol użytkownika.");
            text += userSymbol;
        } else if (const QString digits = number.isEmpty() ? reader.takeNumber() : QString(); !digits.isEmpty()) {
            number = digits;
        } else {
            text += reader.takeOne();
        }
    }
    return quoted(texts[0]) + number + quoted(texts[1]);
}

QString documentNumber(const QString &format, int number)
{
    QString text;
    Reader reader(format);
    while (!reader.atEnd()) {
        if (reader.take(u"\""))
            text += reader.takeQuoted();
        else if (const QString digits = reader.takeNumber(); !digits.isEmpty())
            text += QString::number(number).rightJustified(digits.size(), u'0');
        else
            text += reader.takeOne();
    }
    return text;
}
