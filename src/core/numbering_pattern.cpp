// Number patterns of documents: "FV/000#/MM/RRRR".

#include "core/numbering.h"

#include "engine/patterns.h"

namespace {

/// Takes a pattern apart: texts in quotes, codes, the number and single letters.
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

/// Whether the code stands in the pattern outside quotes.
bool hasCode(const QString &pattern, QStringView code)
{
    for (Reader reader(pattern); !reader.atEnd();) {
        if (reader.take(u"\""))
            reader.takeQuoted();
        else if (reader.take(code))
            return true;
        else
            reader.takeOne();
    }
    return false;
}

QString quoted(const QString &text)
{
    return text.isEmpty() ? text : u'"' + text + u'"';
}

} // namespace

bool countsByMonth(const QString &pattern)
{
    return hasCode(pattern, u"MM");
}

QString resolvedPattern(const QString &pattern, QDate date, const QString &userSymbol)
{
    const QString month = date.toString("MM");
    QList<std::pair<QString, QString>> codes{
        {"RRRR", date.toString("yyyy")}, {"MM", month}, {"MC", month}, {"$U", userSymbol}};
    if (!hasCode(pattern, u"RRRR")) // else "KORR/#/RRRR" would lose its letters
        codes.append({"RR", date.toString("yy")});

    QString number;
    QString texts[2]; // before and after the number
    Reader reader(pattern);
    while (!reader.atEnd()) {
        QString &text = texts[number.isEmpty() ? 0 : 1];
        const auto code = std::ranges::find_if(codes, [&](const auto &one) { return reader.take(one.first); });
        if (code != codes.end()) {
            if (code->first == "$U" && userSymbol.isEmpty())
                throw Error("Nie można określić numeru ze względu na nieokreślony symbol użytkownika.");
            text += QString(code->second).remove(u'"'); // would end the text in the format
            codes.erase(code); // the next one is text
        } else if (reader.take(u"\"")) {
            text += reader.takeQuoted();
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
    return formatByPattern(format, double(number));
}
