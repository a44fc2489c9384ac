// Lines of fields of fixed width, without separators.

#include "base/text.h"
#include "transfers/banks/writers.h"

namespace {

/// A line that is put together field by field, each cut or filled up to its width.
class FixedLine {
public:
    FixedLine &operator()(const QString &text, int width)
    {
        m_text += PadRight(text, width);
        return *this;
    }
    FixedLine &operator()(const QStringList &texts, int width)
    {
        for (const QString &text : texts)
            (*this)(text, width);
        return *this;
    }
    FixedLine &rightAligned(const QString &text, int width)
    {
        m_text += PadLeft(text, width);
        return *this;
    }
    FixedLine &blanks(int width) { return (*this)("", width); }
    operator QString() const { return m_text; }

private:
    QString m_text;
};

/// The pattern as the user typed it, "DD.MM.YY"; a "/" in it stands for the separator.
QString dateAsChosen(const TransferExportRecord &t)
{
    const QString separator = t.options.text(Option::DateSeparator).left(1);
    QString date = t.options.text(Option::DateFormat).toUpper();
    const auto put = [&](const char *letters, const QString &value) { date.replace(letters, value); };
    const QDate day = t.DateOfTransfer;
    put("YYYY", day.toString("yyyy"));
    put("YY", day.toString("yy"));
    put("MM", day.toString("MM"));
    put("M", QString::number(day.month()));
    put("DD", day.toString("dd"));
    put("D", QString::number(day.day()));
    return separator.isEmpty() ? date : date.replace(u'/', separator);
}

} // namespace

QString WriteGoniecLine(const TransferExportRecord &t)
{
    const bool whole = t.options.choice(Option::GoniecPayer) == 1;
    FixedLine line;
    line.blanks(10 + 11);
    line({t.PayeeName1A, t.PayeeName1B, t.PayeeName2A, t.PayeeName2B, t.PayeeBankName}, 35).blanks(3 * 35);
    line(t.PayeeAccountText(), 34)(t.amount(), 15)("PLN", 3)(dateAsChosen(t), 8)(t.titleLines(" ", ""), 35);
    line.blanks(3 + 30 + 5 * 33);
    line(whole ? t.PayerAccountText() : "01", whole ? 34 : 2)("PZ", 2);
    return line.blanks(35 + 35 + 255 + 1 + 16 + 35 + 1);
}

QString WriteGetinLine(const TransferExportRecord &t)
{
    static constexpr const char *kinds[]{"P", "E", "S"};
    FixedLine line;
    line(t.PayerBankNumber, 8)(t.PayerAccountText(), 34)(t.PayeeBankNumber, 8)(t.PayeeAccountText(), 34);
    line({t.PayeeName1, t.PayeeName2}, 54);
    switch (t.Kind) {
    case TransferExportRecord::Tax:
        line({t.PayerId + ' ' + t.IdType, t.PeriodYear + ' ' + t.PeriodType + ' ' + t.PeriodNumber}, 54);
        break;
    case TransferExportRecord::Zus:
        line(t.PayerId, 10).blanks(1)(t.SecondIdType, 1).blanks(1)(t.SecondId, 14).blanks(27);
        line(t.PaymentType, 1).blanks(1)(t.Declaration, 6).blanks(1)(t.DeclarationNumber, 2).blanks(43);
        break;
    default:
        line({t.TitleText1, t.TitleText2}, 54);
    }
    const bool isOrdinary = t.Kind == TransferExportRecord::Ordinary;
    line("000", 3).rightAligned(t.amount(u','), 16);
    return line(isOrdinary ? kinds[t.options.choice(Option::GetinKind)] : "E", 1).blanks(16);
}

QString WriteBankSpoldzielczyLine(const TransferExportRecord &t)
{
    FixedLine line;
    if (t.options.on(Option::TransferDate))
        line(dateAsChosen(t), 8);
    line(t.PayerAccountWithBank(), 140).blanks(15);
    line(t.PayeeName1A + ' ' + t.PayeeName1B + ' ' + t.PayeeName2A + ' ' + t.PayeeName2B, 140);
    line(t.titleLines(" ", ""), 35);
    return line(t.amount(), 23)(t.PayeeAccountWithBank(), 140);
}

QString WriteGbpzLine(const TransferExportRecord &t)
{
    FixedLine line;
    line.blanks(1)({t.PayeeName1A, t.PayeeName1B, t.PayeeName2A}, 34);
    line(t.PayeeName2B.trimmed().isEmpty() ? "." : t.PayeeName2B, 34)(t.PayeeBankName, 34);
    line(t.PayeeBankNumber, 8)("-", 1)(t.PayeeAccountTail, 34);
    if (t.Kind == TransferExportRecord::Tax)
        line(t.taxLine() + ' ' + t.symbolAndObligation(), 34).blanks(3 * 34);
    else
        line({t.Title1, t.Title2, t.Title3, t.Title4}, 34);
    return line(PadZeros(t.grosze(), 12), 12)(t.date("yyyy.MM.dd"), 10);
}

QString WriteParibasLine(const TransferExportRecord &t)
{
    FixedLine line;
    line(t.PayerClientNumber, 12)(t.PayeeBankNumber, 8)(t.PayeeBankName, 32).blanks(32);
    line(t.PayeeAccountText(), 35)({t.PayeeName1A, t.PayeeName2A}, 32);
    switch (t.Kind) {
    case TransferExportRecord::Tax:
        line({t.taxLine(), t.Title1.trimmed(), t.Obligation.trimmed()}, 32);
        break;
    case TransferExportRecord::Zus:
        line({t.zusLine(), t.Title2, t.Title3}, 32);
        break;
    default:
        line({t.Title1, t.Title2, t.Title3}, 32);
    }
    return line.rightAligned(t.grosze(), 15).blanks(4 + 6 + 8);
}
