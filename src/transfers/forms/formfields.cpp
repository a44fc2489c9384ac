#include "transfers/forms/formfields.h"

#include "base/amounttext.h"
#include "base/text.h"
#include "transfers/accountforms.h"
#include "transfers/printconfig.h"

const TransferForm &transferForm(int kind)
{
    static const FormField currency{"currency", 3, 11, 3, "waluta", "Waluta"}, amount{"amount", 3, 15, 12, "kwota"};
    static const TransferForm forms[]{
        {{{"payee", 0, 0, 27, "nazwa odbiorcy", "Nazwa odbiorcy 1"},
          {"payee2", 1, 0, 27, "nazwa odbiorcy cd.", "Nazwa odbiorcy 2"},
          {"payeeAccount", 2, 0, 26, "nr rachunku odbiorcy", "", true},
          currency,
          amount,
          {"payerAccount", 4, 0, 26, "nr rachunku zleceniodawcy (przelew) / kwota słownie (wpłata)", "", true},
          {"payer", 5, 0, 27, "nazwa zleceniodawcy", "Nazwa zleceniodawcy 1"},
          {"payer2", 6, 0, 27, "nazwa zleceniodawcy cd.", "Nazwa zleceniodawcy 2"},
          {"title", 7, 0, 27, "tytułem", "Tytułem 1"},
          {"title2", 8, 0, 27, "tytułem cd.", "Tytułem 2"}}},
        {{{"payee", 0, 0, 27, "nazwa organu podatkowego", "Nazwa odbiorcy 1"},
          {"payee2", 1, 0, 27, "nazwa organu podatkowego cd.", "Nazwa odbiorcy 2"},
          {"payeeAccount", 2, 0, 26, "nr rachunku bankowego organu podatkowego", "", true},
          currency,
          amount,
          {"payerAccount", 4, 0, 26, "nr rachunku bankowego zobowiązanego (przelew) / kwota słownie (wpłata)", "",
           true},
          {"payer", 5, 0, 27, "nazwa i adres zobowiązanego", "Nazwa zleceniodawcy 1"},
          {"payer2", 6, 0, 27, "nazwa i adres zobowiązanego cd.", "Nazwa zleceniodawcy 2"},
          {"identifier", 7, 0, 14, "NIP lub identyfikator uzupełniający zobowiązanego"},
          {"identifierType", 7, 16, 1, "typ ident.", "Typ identyfikatora"},
          {"year", 7, 20, 2, "rok"},
          {"periodType", 7, 22, 1, "typ", "Typ okresu"},
          {"period", 7, 23, 4, "nr okresu", "Nr okresu"},
          {"symbol", 8, 0, 6, "symbol form. lub płatności", "Tytułem 1"},
          {"obligation", 8, 6, 21, "identyfikacja zobowiązania (rodzaj dokumentu)", "Tytułem 2"}}},
        {{{"payeeAccount", 2, 0, 26, "nr rachunku bankowego ZUS", "", true},
          currency,
          amount,
          {"payerAccount", 4, 0, 26, "nr rachunku bankowego płatnika (przelew) / kwota słownie (wpłata)", "", true},
          {"payer", 5, 0, 27, "nazwa skrócona płatnika lub nazwisko i imię płatnika", "Nazwa zleceniodawcy 1"},
          {"payer2", 6, 0, 27, "nazwa skrócona płatnika lub nazwisko i imię płatnika cd.", "Nazwa zleceniodawcy 2"},
          {"nip", 7, 0, 10, "NIP płatnika", "NIP płatnika"},
          {"secondType", 7, 11, 1, "typ", "Typ ident.uzupełn."},
          {"secondIdentifier", 7, 13, 14, "drugi identyfikator płatnika", "Identyfikator uzupełn."},
          {"paymentType", 8, 0, 1, "typ wpł.", "Typ wpłaty"},
          {"declaration", 8, 2, 6, "deklaracja (MMRRRR)", "Deklaracja"},
          {"declarationNumber", 8, 8, 2, "nr dekl.", "Numer deklaracji"},
          {"decision", 8, 12, 15, "nr decyzji / umowy / tytułu wykonawczego", "Tytułem 2"}},
         {"Zakład Ubezpieczeń Społecznych", "Należności z tytułu składek"}},
    };
    return forms[qBound(0, kind, 2)];
}

namespace {

/// One digit to each cell; only older numbers run on as they were typed.
QString accountDigits(const QString &account)
{
    const QString digits = DigitsOnly(account);
    return account.contains(u'-') ? account : digits;
}

QString inWords(Currency amount, bool words)
{
    constexpr int longest = 75; ///< signs that can still be read in the box
    const QString text = CurrencyInWords(Words::Hundredths, amount);
    return words && text.size() <= longest ? text : CurrencyInWords(Words::Syllables, amount);
}

} // namespace

QHash<QString, QString> formTexts(const Row &transfer, const TPrintPrzelCfg &config)
{
    QHash<QString, QString> texts;
    const auto text = [&](const char *column) { return transfer[column].asString(); };
    for (const FormField &field : transferForm(transfer["Rodzaj"].asInteger()).fields)
        if (field.column[0])
            texts[field.name] = text(field.column);
    const Currency amount = transfer["Kwota"].asCurrency().rounded();
    texts["amount"] =
        TextBeforeN(config.amountPattern) + amount.toString().replace(u'.', u',') + TextAfterN(config.amountPattern);
    texts["payeeAccount"] = accountDigits(payeeAccountOnPaper(transfer));
    texts["payerAccount"] =
        text("WP") == "W" ? inWords(amount, config.amountInWords) : accountDigits(payerAccountOnPaper(transfer));
    texts["identifier"] = text(text("Typ identyfikatora") == "N" ? "NIP płatnika" : "Identyfikator uzupełn.");
    texts["year"] = text("Rok").rightJustified(2, u'0');
    return texts;
}

const SheetLayout *sheetLayout(const TPrintPrzelCfg &config)
{
    static const char *const payersBank = "odcinek dla banku zleceniodawcy";
    static const char *const payeesBank = "odcinek dla banku odbiorcy";
    static const char *const payee = "odcinek dla odbiorcy";
    static const char *const payer = "odcinek dla zleceniodawcy";
    static const QList<SheetLayout> plain{
        {{210, 297}, 1, {{{30.75, 14}, payersBank}, {{30.75, 119}, payer}}},
        {{297, 210}, // a little smaller, because printers leave a margin
         0.96,
         {{{5.94, 4.2}, payersBank}, {{148.5, 4.2}, payeesBank}, {{5.94, 105}, payee}, {{148.5, 105}, payer}}},
    };
    static const QList<SheetLayout> printed{
        {{297, 210}, 1, {{{0, 0}, payersBank}, {{148.5, 0}, payeesBank}, {{0, 105}, payee}, {{148.5, 105}, payer}}},
        {{148.5, 210}, 1, {{{0, 0}, payersBank}, {{0, 105}, payer}}},
        {{148.5, 105}, 1, {{{0, 0}, payersBank}}}, // a set that copies itself
    };
    const QList<SheetLayout> &layouts = config.plainPaper ? plain : printed;
    return config.layout >= 0 && config.layout < layouts.size() ? &layouts[config.layout] : nullptr;
}
