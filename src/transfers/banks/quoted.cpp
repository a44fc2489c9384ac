// Quoted fields separated by blanks, and records of tagged lines.

#include "transfers/banks/writers.h"

// --- VideoTEL

namespace {

const QString lineEnd = "???"; ///< between the lines of a field

/// The lines of a name or title; empty ones go. Letters that the file lacks are "?", and three of them no end.
QString videotelLines(const QStringList &lines, int width)
{
    QStringList kept;
    for (const QString &line : lines)
        if (!line.isEmpty())
            kept << line.left(width).replace(lineEnd, "...");
    return quoted(kept.join(lineEnd));
}

QString videotelTitle(const TransferExportRecord &t)
{
    switch (t.Kind) {
    case TransferExportRecord::Tax:
        return t.PayerId + ' ' + t.IdType + lineEnd + t.period() + lineEnd + t.symbolAndObligation();
    case TransferExportRecord::Zus:
        return t.PayerId + lineEnd + t.SecondIdType + t.SecondId + lineEnd + t.PaymentType + t.Declaration
            + t.DeclarationNumber;
    default:
        return {};
    }
}

} // namespace

QString WriteVideotelLine(const TransferExportRecord &t)
{
    const bool isZus = t.Kind == TransferExportRecord::Zus;
    const auto text = [&](const QString &value) { return quoted(value.left(35)); };
    const QString payee = isZus ? quoted("ZUS") : videotelLines({t.PayeeName1A, t.PayeeName1B, t.PayeeName2A}, 34);
    return QStringList{
        isZus ? quoted("NBP Główny Oddział Walutowo-Dewiz.  w Warszawie") : text(t.PayeeBankName),
        payee,
        text(t.PayeeAccountText()),
        "1",
        t.amount(),
        text(t.PayerBankName),
        videotelLines({t.PayerName1A, t.PayerName1B, t.PayerName2A}, 34),
        text(t.OwnAccountText),
        t.Kind == TransferExportRecord::Ordinary ? videotelLines({t.Title1, t.Title2, t.Title3}, 35)
                                                 : quoted(videotelTitle(t)),
        quoted("PLN"),
        isZus ? quoted("ZUS") : text(t.PayeeName1A),
        payee,
        quoted(t.OwnTransfer && !isZus ? "T" : "N"),
        quoted(""),
    }
        .join(u' ');
}

// --- Przelew KB

QString WritePrzelewKbLine(const TransferExportRecord &t)
{
    const auto text = [&](const QString &value, int width = 35) { return quoted(value.left(width)); };
    QStringList name{t.PayeeName1A, t.PayeeName2A, t.PayeeName2B};
    QStringList title{t.Title1 + t.Title2, t.Title3 + t.Title4};
    if (t.Kind == TransferExportRecord::Tax)
        title = {t.taxLine(), t.symbolAndObligation()};
    if (t.Kind == TransferExportRecord::Zus) {
        name = {t.PayerName1A, t.PayerName2A, t.PayerName2B};
        title = {"#ZUS," + t.PayerId + ',' + t.SecondIdType + t.SecondId,
                 t.PaymentType + t.Declaration + t.DeclarationNumber};
    }
    return ended({text(t.PayerAccountText()), text(t.PayeeAccountText()), text(name[0]), text(name[1]), text(name[2]),
                  quoted(t.amount()), text(title[0], 70), text(title[1], 70)},
                 " ");
}

// --- Citibank

/// Lines of a text. A number alone on its line would begin another part of the record, as the account is one.
static QStringList belowTag(QStringList lines)
{
    for (QString &line : lines)
        if (bool isNumber = false; line.trimmed().size() <= 2 && (line.toInt(&isNumber), isNumber))
            line += '.';
    return lines;
}

QString WriteCitibankLine(const TransferExportRecord &t)
{
    const bool online = t.options.choice(Option::CitiSystem) == 1;
    QStringList lines{"0", "11",
                      "1", online ? "" : "REF1",
                      "2", t.PayerAccountText().right(10),
                      "3", t.PayeeBankNumber,
                      "4", t.PayeeAccountText()};
    if (online)
        lines << "5"
              << "";
    lines << "6" << belowTag({t.PayeeName1A, t.PayeeName1B, t.PayeeName2A}) << "7" << t.amount() << "8"
          << t.date("dd/MM/yy") << "9" << belowTag({t.Title1, t.Title2, t.Title3, t.Title4}) << "-1";
    return lines.join("\r\n");
}
