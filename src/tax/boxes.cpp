#include "tax/boxes.h"

#include "base/errors.h"
#include <QRegularExpression>

namespace {

/// "10", "8-8", "-13" or "D" after the colon of a box.
bool variantHas(const QString &mark, int variant, char sister)
{
    static const QRegularExpression range("^(\\d*)(-?)(\\d*)$");
    if (mark.size() == 1 && mark[0].isLetter())
        return mark[0] == QLatin1Char(sister);
    const auto parts = range.match(mark);
    if (!parts.hasMatch() || mark == u"-")
        throw Error("\"" + mark + "\" names no variants of a form");
    const bool open = parts.captured(3).isEmpty();
    return variant >= parts.captured(1).toInt() && (open || variant <= parts.captured(3).toInt());
}

/// The names that one entry of a list stands for.
QStringList namesOf(const QString &entry)
{
    static const QStringList address = {"country", "voivodeship", "county", "municipality", "street",
                                        "houseNo", "flatNo",      "town",   "postCode",     "postOffice"};
    static const QRegularExpression run("^(.+)\\*(?:(\\d+)-)?(\\d+)(?:\\.(.+))?$");
    if (entry == "address" || entry.endsWith(".address")) {
        QStringList names = address;
        return names.replaceInStrings(QRegularExpression("^"), entry.chopped(7));
    }
    const auto parts = run.match(entry);
    if (!parts.hasMatch())
        return {entry};
    QStringList names;
    for (int i = std::max(parts.captured(2).toInt(), 1); i <= parts.captured(3).toInt(); ++i)
        for (const QString &part : parts.captured(4).split(u'+')) // one empty part when there are none
            names << parts.captured(1) + QString::number(i) + part;
    return names;
}

} // namespace

QStringList boxNames(const QString &list)
{
    QStringList names;
    for (const QString &entry : list.split(u' ', Qt::SkipEmptyParts))
        names += namesOf(entry);
    return names;
}

FormBoxes::FormBoxes(const QString &list, int variant, char sister)
{
    for (const QString &entry : list.split(u' ', Qt::SkipEmptyParts)) {
        const QString mark = entry.section(u':', 1);
        const bool here = mark.isEmpty() || variantHas(mark, variant, sister);
        if (entry.startsWith(u'=')) {
            const int next = entry.section(u':', 0, 0).mid(1).toInt();
            if (here && next <= m_last + 1)
                throw Error("Box " + QString::number(m_last) + " can't be followed by \"" + entry + '"');
            m_last = here ? next - 1 : m_last;
            continue;
        }
        for (const QString &name : namesOf(entry.section(u':', 0, 0)))
            add(name, here);
    }
}

void FormBoxes::add(const QString &name, bool here)
{
    int &number = m_numbers[name.toLower()]; // 0 when new
    if (!here)
        return;
    if (number)
        throw Error("The form has the box \"" + name + "\" twice, as " + QString::number(number) + " and "
                    + QString::number(m_last + 1));
    number = ++m_last;
    m_names << name;
}

int FormBoxes::number(const QString &box) const
{
    const auto found = m_numbers.find(box.toLower());
    if (found == m_numbers.end())
        throw Error("The form has no box \"" + box + "\"");
    return *found;
}
