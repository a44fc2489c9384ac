// Lines of fields separated by semicolons, or by tabs.

#include "base/text.h"
#include "transfers/banks/writers.h"

QString WriteDbDirectLine(const TransferExportRecord &t)
{
    const bool internet = t.options.on(Option::Internet);
    QString line = ended({t.date("dd.MM.yyyy"), t.amount()}, ";");
    // Quotes each text and closes it with a semicolon, so the line can grow piece by piece. An
    // empty text still writes its pair of quotes, which keeps the later fields in their places.
    const auto add = [&](const QStringList &texts) {
        for (const QString &text : texts)
            line += quoted(text) + ';';
    };
    add({"PLN", t.PayeeName1A, t.PayeeName1B, t.PayeeName2A, t.PayeeName2B.left(9), "PL", t.PayeeAccountText(), ""});
    add(QStringList(internet ? 4 : 7, ""));
    add({t.PayerAccountText()});
    line += quoted("PLN") + ','; // it runs into the title
    // With these separators the period of a tax runs together as "12M02", while ZUS gets spaces,
    // as in "R 012345675" and "S 032012 01".
    add(t.titleLines("", " "));
    add({t.options.on(Option::SingleTransfers) ? QString::number(t.Ordinal) : ""});
    return internet ? line + "\"\";0;\"\";\"\";" : line;
}

QString WriteBgzLine(const TransferExportRecord &t)
{
    QStringList fields{t.PayeeBankNumber, t.PayeeAccountText(), t.amount(u','),    t.PayeeName1A,       t.PayeeName1B,
                       t.PayeeName2A,     t.PayeeName2B,        t.PayerBankNumber, t.PayerAccountText()};
    // titleLines() gives four entries for each kind, so the line has 15 fields whatever is paid.
    // The last one has no semicolon behind it.
    fields << t.titleLines("", " ") << "PLN" << t.date("dd/MM/yyyy");
    return fields.join(u';');
}

// --- Heuthes-Baset

QString WriteHeuthesLine(const TransferExportRecord &t)
{
    // Ordinal also counts the rows that aren't exported, so the numbers in a file may have gaps.
    // Names and title lines each share one quoted field, divided inside by "|".
    return ended({QString::number(t.Ordinal), quoted({t.PayeeName1A, t.PayeeName1B, t.PayeeName2A}, "|"), "",
                  t.PayeeAccountText(), t.amount(), "", quoted(t.titleLines("", " "), "|"), quoted(""), "ZLP", "",
                  quoted("")},
                 ";");
}

QString heuthesHeader(const TransferExportRecord &first)
{
    // An account with fewer than eight digits gives only part of a bank number, and then the field
    // is left empty. The empty last entry of the list below makes the header end with a line
    // break.
    const QString bank = first.PayerBankNumber.size() == 8 ? first.PayerBankNumber : QString();
    return QStringList{"GRYFBANK PAKIET ZLECEŃ",
                       "NB=" + first.PayerBankName,
                       "NRB=" + bank,
                       "NF=" + first.PayerName1,
                       "AF=" + first.PayerName2,
                       "NKF=" + first.PayerAccountText(),
                       "LT=",
                       "ST=",
                       ""}
        .join("\r\n");
}

// --- The others

QString WriteEIntegrumLine(const TransferExportRecord &t)
{
    // The lines are joined untrimmed, so empty ones leave their spaces in the title.
    const QString title = t.Title1 + ' ' + t.Title2 + ' ' + t.Title3 + ' ' + t.Title4;
    return QStringList{t.PayeeName1A, t.PayeeAccountText(), t.PayeeName1A, t.PayeeName1B,
                       t.PayeeName2A, t.PayeeName2B,        title,         t.amount()}
        .join(u';');
}

QString WriteZorbaLine(const TransferExportRecord &t)
{
    QString title;
    switch (t.Kind) {
    case TransferExportRecord::Tax:
        title = t.taxLine() + ' ' + t.symbolAndObligation();
        break;
    case TransferExportRecord::Zus:
        title = t.zusLine();
        break;
    default:
        title = t.wholeTitle();
    }
    QStringList fields{t.PayeeAccountText(),    t.amount(),    t.PayeeName1A.trimmed(),
                       t.PayeeName1B.trimmed(), t.PayeeName2A, title};
    // The limit of 35 holds for the title too. A ZUS line such as
    // "5261234567/R012345675/S03201201/" takes 32, which leaves three characters for the
    // obligation. Cutting comes before the spaces are collapsed, so a field may end up shorter.
    for (QString &field : fields)
        field = field.left(35);
    return CollapseSpaces(ended(fields, ";"));
}

QString WriteKb24Line(const TransferExportRecord &t)
{
    QStringList fields;
    // This optional field moves all the others one place on.
    if (t.options.on(Option::Kb24Payer))
        fields << t.PayerAccountText();
    const QStringList payee{t.PayeeName1.left(35), t.PayeeName2, t.PayeeAccountText()};
    switch (t.Kind) {
    case TransferExportRecord::Tax:
        fields << "" << t.amount() << "PLN" << payee << "" << t.PayerId << ""
               << ""
               << ""
               << "" << t.IdType << t.Title1.trimmed().left(6) << t.period() << ""
               << ""
               << "N";
        break;
    case TransferExportRecord::Zus:
        // The declaration is split after the month: "032012" becomes "03/2012". The empty texts
        // hold the places of unused fields and can't be left out.
        fields << "" << t.amount() << "PLN"
               << ""
               << ""
               << "" << t.PayerId << t.SecondId << t.PaymentType << t.Declaration.left(2) + '/' + t.Declaration.mid(2)
               << t.DeclarationNumber << t.PayeeAccountText() << t.SecondIdType << ""
               << "" << t.Obligation.trimmed();
        break;
    default:
        fields << t.TitleText1 + ' ' + t.TitleText2 << t.amount() << "PLN" << payee;
    }
    const bool csv = t.options.choice(Option::Kb24Format) == 1;
    // Neither separator can come from a typed text: held() turns tabs into spaces for every
    // system, and this system's replacements turn semicolons into commas, whichever format is
    // chosen.
    return fields.join(csv ? u';' : u'\t');
}
