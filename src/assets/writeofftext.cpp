#include "assets/writeofftext.h"

#include "base/formats.h"
#include "base/text.h"
#include "data/dm.h"

namespace {

constexpr int labelWidth = 16;

struct Line {
    const char *label;
    std::optional<Currency> depreciation, value;
};

QList<Line> linesOf(const PlanMonth &month)
{
    const Currency writtenOff = month.writtenOff.value_or(Currency());
    const Currency share = month.value.isZero() ? Currency() : month.depreciation.share(Currency(100), month.value, 2);
    return {{"BO", month.before + month.ofYear - writtenOff, month.valueBefore},
            {"Zwiększenie", month.added, month.valueAdded},
            {"Zmniejszenie", month.taken, month.valueTaken},
            {"Odpis miesięczny", writtenOff, {}},
            {"BZ", month.depreciation, month.value},
            {"Wsp. amortyzacji", share, {}},
            {"Wartość księgowa", {}, month.value.isZero() ? Currency() : month.value - month.depreciation}};
}

QString text(const std::optional<Currency> &amount)
{
    return amount ? formatAmount(*amount) : QString();
}

int widthOf(const QList<Line> &lines, std::optional<Currency> Line::*column, const QString &title)
{
    qsizetype width = title.size();
    for (const Line &line : lines)
        width = std::max(width, text(line.*column).size());
    return int(width);
}

QStringList table(const QList<Line> &lines, int first, int second)
{
    const auto row = [&](const QString &label, const QString &left, const QString &right) {
        return PadLeft(label, labelWidth) + '|' + PadLeft(left, first) + '|' + PadLeft(right, second) + '|';
    };
    const QString rule = PadLeft({}, labelWidth) + QString(first + second + 3, u'-');
    QStringList rows{rule, row({}, CenterText("Amortyzacja", first), CenterText("Wartość", second)),
                     row({}, QString(first, u'-'), QString(second, u'-'))};
    for (const Line &line : lines)
        rows << row(line.label, text(line.depreciation), text(line.value));
    return rows << rule;
}

} // namespace

QString WriteOffDescription(const QString &number, const QString &name, const BookMonth &month, bool separate)
{
    Formats wanted = formats();
    wanted.decimalPoint = u',';
    wanted.thousands = u'.';
    const FormatsGuard formatted(wanted);

    const QList<Line> balance = linesOf(month.tracks[BalanceTrack]);
    const int first = widthOf(balance, &Line::depreciation, "Amortyzacja");
    const int second = widthOf(balance, &Line::value, "Wartość");
    const QString indent = PadLeft({}, labelWidth);
    QStringList rows{"Numer ewidencyjny: " + number, PadLeft("Nazwa: ", 19) + name};
    if (separate)
        rows << QString() << indent + "BILANSOWO:";
    rows += table(balance, first, second);
    if (separate)
        rows += QStringList{{}, {}, indent + "PODATKOWO:"} + table(linesOf(month.tracks[TaxTrack]), first, second);
    return rows.join('\r') + '\r';
}

QString WriteOffDescription(const AssetBook &book, const BookMonth &month)
{
    return WriteOffDescription(book.card()["Nr ewidencyjny"].asString(), book.card()["Nazwa"].asString().simplified(),
                               month, DM().SeparateDepreciationOn() || book.isSeparate());
}
