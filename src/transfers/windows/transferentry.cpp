#include "transfers/windows/transferentry.h"

#include "banks/banks.h"
#include "base/accounts.h"
#include "base/amounttext.h"
#include "base/text.h"
#include "core/fieldhelpers.h"
#include "core/opendatabase.h"
#include "transfers/accountforms.h"
#include "transfers/przdm.h"
#include "ui/controls/controllooks.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/entryparts.h"
#include "ui/controls/guarded.h"
#include "ui/controls/namescombo.h"
#include <QApplication>
#include <QClipboard>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QToolButton>
#include <array>

// --- The pages

namespace {

/// A code. `onChange` is told of another one, not of the same one chosen again.
class CodeCombo : public QzDBComboBox {
public:
    using QzDBComboBox::QzDBComboBox;
    std::function<void(const QString &code)> onChange;

protected:
    void storeField(Field &field) override
    {
        const QString before = field.asString();
        QzDBComboBox::storeField(field);
        if (const QString code = field.asString(); onChange && code != before)
            onChange(code);
    }
};

/// A whole account number goes on from part to part while it is typed, and is shared among them when it is pasted.
class WholeAccount : public QObject {
public:
    WholeAccount(const QList<QLineEdit *> &parts, const std::function<void(const QString &account)> &take)
        : QObject(parts.first()), m_parts(parts), m_take(take)
    {
        for (QLineEdit *part : parts)
            part->installEventFilter(this);
    }

    bool eventFilter(QObject *watched, QEvent *event) override
    {
        if (event->type() != QEvent::KeyPress)
            return false;
        const auto &key = static_cast<QKeyEvent &>(*event);
        const QString pasted = key.matches(QKeySequence::Paste) ? QApplication::clipboard()->text() : QString();
        if (isWholeAccount(pasted)) {
            guarded([&] { m_take(pasted); });
            return true;
        }
        const auto part = std::ranges::find(m_parts, watched);
        if (part + 1 == m_parts.end() || (*part)->isReadOnly())
            return false;
        if (key.text() == " ")
            return true; // between groups of digits
        const bool isFull = (*part)->text().size() >= (*part)->maxLength() && !(*part)->hasSelectedText()
            && (*part)->cursorPosition() == (*part)->maxLength();
        if (!isFull || key.text().isEmpty() || !IsAllDigits(key.text())) // Shift and the arrows have no text
            return false;
        QLineEdit *next = *(part + 1);
        next->setFocus(Qt::TabFocusReason);
        QApplication::sendEvent(next, event);
        return true;
    }

private:
    const QList<QLineEdit *> m_parts;
    const std::function<void(const QString &account)> m_take;
};

} // namespace

/// A page that is put together line by line: a label and one or more controls.
class TransferEntry::Lines {
public:
    explicit Lines(TransferEntry &entry, Page &page, Kind kind) : m_entry(entry), m_page(page)
    {
        auto *widget = new QWidget;
        m_grid = new QGridLayout(widget);
        m_grid->setContentsMargins({});
        m_grid->setColumnStretch(1, 1);
        entry.insertWidget(kind, widget);
        page.fields = std::make_unique<FieldControls>(entry.m_source, *entry.m_transfers.NPrzelewT.definition());
    }
    ~Lines() { m_grid->setRowStretch(m_grid->rowCount(), 1); }

    QWidget *field(const EntryField &field) { return m_page.fields->make(field); }
    QWidget *narrow(const EntryField &field, int characters)
    {
        QWidget *control = this->field(field);
        control->setFixedWidth(control->fontMetrics().horizontalAdvance(u'0') * characters + 14);
        return control;
    }
    CodeCombo *codes(const char *field, const QStringList &codes, const QString &hint)
    {
        auto *combo = new CodeCombo(m_entry.m_source, field);
        combo->SetItems(codes);
        combo->setObjectName(field);
        combo->setToolTip(hint);
        return combo;
    }
    /// The same for kinds of identifiers.
    QWidget *identifiers(const char *field, const QStringList &kinds, const char *hint)
    {
        CodeCombo *combo = codes(field, kinds, hint);
        combo->onChange = [entry = &m_entry](const QString &kind) { entry->takeIdentifier(kind); };
        return combo;
    }
    /// Small labels stand before the controls behind the first one.
    QWidget *row(const QList<std::pair<const char *, QWidget *>> &controls, bool stretched = false)
    {
        auto *row = new QWidget;
        auto *layout = bareLayout<QHBoxLayout>(row);
        for (const auto &[text, control] : controls) {
            if (text[0])
                layout->addWidget(labelFor(text, control));
            layout->addWidget(control);
        }
        if (!stretched)
            layout->addStretch();
        return row;
    }
    QLabel *add(const QString &text, QWidget *control)
    {
        QLabel *label = labelFor(text, control);
        label->setWordWrap(true);
        const int line = m_grid->rowCount();
        m_grid->addWidget(label, line, 0);
        m_grid->addWidget(control, line, 1);
        return label;
    }
    QAction *dots(QWidget *control, const QString &what, Pick pick)
    {
        return addDotsButton(*control, what, [entry = &m_entry, pick] { (entry->*pick)(); });
    }
    /// Two lines of a name or a title; both lead to its library.
    void names(const QString &text, const char *first, const char *second, const QString &what, Pick pick)
    {
        QWidget *line1 = field({"", first}), *line2 = field({"", second});
        add(text, line1);
        add({}, line2);
        QAction *action = dots(line1, what, pick);
        line2->addAction(action);
        if (pick == &TransferEntry::pickTitle)
            for (QWidget *line : {line1, line2})
                pressOnDoubleClick(*line, *action);
    }
    /// Taxes and contributions are paid in złotys.
    void form(bool onlyZloty)
    {
        auto *form = new DBRadioGroup(m_entry.m_source, "WP", {}, {"W", "P"}, Qt::Horizontal);
        form->setValues({"W", "P"});
        form->setObjectName("WP");
        form->setFlat(true);
        form->setToolTip("W - dowód wpłaty (Alt+W), P - polecenie przelewu (Alt+P)");
        QWidget *currency = narrow({"", "Waluta"}, 4);
        if (onlyZloty)
            setControlReadOnly(*currency, true);
        add("dowód wpłaty / polecenie przelewu",
            row({{"", form}, {"waluta", currency}, {"kwota", field({"", "Kwota"})}}));
    }
    QWidget *account(const char *checkHint)
    {
        QWidget *digits = narrow({"", "Lk", checkHint}, 2), *bank = narrow({"", "Nr banku"}, 8),
                *rest = field({"", "Nr rachunku odbiorcy"});
        QList<QLineEdit *> parts;
        for (QWidget *part : {digits, bank, rest})
            parts << qobject_cast<QLineEdit *>(part);
        new WholeAccount(parts, [entry = &m_entry](const QString &account) {
            if (entry->edit())
                entry->m_transfers.SplitRecipientAccount(account);
        });
        return row({{"l.k.", digits}, {"nr banku", bank}, {"nr rachunku", rest}}, true);
    }
    /// Who pays which contribution. The forms of ZUS differ in their labels and in the last kind of payment.
    void contribution(const std::array<const char *, 5> &labels, const QString &lastCode, const QString &lastKind)
    {
        add("NIP płatnika",
            row({{"", narrow({"", "NIP płatnika"}, 10)},
                 {labels[0],
                  identifiers("Typ ident.uzupełn.", {"R", "P", "1", "2"},
                              "R - REGON, P - PESEL, 1 - dowód osobisty, 2 - paszport")},
                 {labels[1], narrow({"", "Identyfikator uzupełn."}, 14)}}));
        const QString kinds = "S - składka za jeden miesiąc, M - za więcej niż jeden miesiąc, U - układ ratalny,\n"
                              "T - odroczenie terminu, D - opłata dodatkowa, E - koszty egzekucyjne,\n";
        add(labels[2],
            row({{"",
                  codes("Typ wpłaty", {"S", "M", "U", "T", "D", "E", lastCode}, kinds + lastCode + " - " + lastKind)},
                 {labels[3], narrow({"", "Deklaracja"}, 6)},
                 {labels[4], narrow({"", "Numer deklaracji"}, 2)}}));
    }

private:
    TransferEntry &m_entry;
    Page &m_page;
    QGridLayout *m_grid;
};

TransferEntry::TransferEntry(DataSource &source, TPrzDM &transfers, QWidget *parent)
    : QStackedWidget(parent), m_source(source), m_transfers(transfers)
{
    makeOrdinary();
    makeTax();
    makeNewZus();
    makeOldZus();
}

TransferEntry::~TransferEntry() = default;

QzTable &TransferEntry::table() const
{
    return m_transfers.NPrzelewT;
}

void TransferEntry::makeOrdinary()
{
    Page &page = m_pages[Ordinary];
    Lines lines(*this, page, Ordinary);
    lines.names("nazwa odbiorcy", "Nazwa odbiorcy 1", "Nazwa odbiorcy 2", "Kontrahenci", &TransferEntry::pickPayee);
    lines.add("rachunek odbiorcy", lines.account("Liczba kontrolna rachunku odbiorcy"));
    QWidget *bank = page.fields->control("Nr banku");
    page.pickPayeeAccount = lines.dots(bank, "Rachunki", &TransferEntry::pickPayeeAccount);
    bank->parentWidget()->setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Preferred); // room is for the number
    lines.form(false);
    addPayer(lines, page, "nr rachunku zleceniodawcy", "nazwa zleceniodawcy");
    lines.names("tytułem", "Tytułem 1", "Tytułem 2", "Biblioteka", &TransferEntry::pickTitle);
    page.first = page.fields->control("Nazwa odbiorcy 1");
}

void TransferEntry::makeTax()
{
    Page &page = m_pages[Tax];
    Lines lines(*this, page, Tax);
    lines.names("nazwa i adres organu podatkowego", "Nazwa odbiorcy 1", "Nazwa odbiorcy 2", "Urzędy skarbowe",
                &TransferEntry::pickTaxOffice);
    lines.add("rachunek organu podatkowego", lines.account("Liczba kontrolna rachunku odbiorcy"));
    lines.add("Rodzaj rachunku", lines.row({{"", lines.field({"", "@IRodzajRachunku"})}}));
    lines.form(true);
    addPayer(lines, page, "nr rachunku bankowego zobowiązanego (przelew) / kwota słownie (wpłata)",
             "nazwa i adres zobowiązanego");
    QWidget *type = lines.identifiers(
        "Typ identyfikatora", {"N", "R", "P", "1", "2", "3"},
        "N - NIP, R - REGON, P - PESEL, 1 - dowód osobisty, 2 - paszport, 3 - inny dokument tożsamości");
    m_identifier = lines.field({"", "NIP płatnika"});
    lines.add("NIP lub identyfikator uzupełniający zobowiązanego",
              lines.row({{"", m_identifier.data()}, {"Typ ident.", type}}));
    lines.add("Rok",
              lines.row({{"", lines.narrow({"", "Rok"}, 3)},
                         {"Typ okresu",
                          lines.codes("Typ okresu", {"R", "P", "K", "M", "D", "J"},
                                      "R - rok, P - półrocze, K - kwartał, M - miesiąc, D - dekada, J - dzień")},
                         {"Nr okresu", lines.narrow({"", "Nr okresu"}, 4)}}));
    for (const auto &[text, field, pick] :
         {std::tuple{"Symbol formularza lub płatności", "Tytułem 1", &TransferEntry::pickSymbol},
          {"Identyfikacja zobowiązania (rodzaj dokumentu)", "Tytułem 2", &TransferEntry::pickObligation}}) {
        QWidget *edit = lines.field({"", field});
        lines.add(text, edit);
        pressOnDoubleClick(*edit, *lines.dots(edit, "Biblioteka", pick));
    }
    page.first = page.fields->control("Nazwa odbiorcy 1");
}

/// From the first line of the payer on the forms of all kinds are alike.
void TransferEntry::addPayer(Lines &lines, Page &page, const QString &account, const QString &name)
{
    QWidget *checkDigits = lines.narrow({"", "ZLk"}, 2);
    QWidget *number = lines.field({"", "Nr rachunku zleceniodawcy"});
    page.payerAccount = lines.row({{"l.k.", checkDigits}, {"", number}}, true);
    page.inWords = new QLabel;
    page.inWords->setWordWrap(true);
    auto *place = new QWidget;
    auto *layout = bareLayout<QHBoxLayout>(place);
    layout->addWidget(page.payerAccount);
    layout->addWidget(page.inWords, 1);
    page.payerLabel = lines.add(account, place);
    page.payerText = account;
    page.pickPayerAccount = lines.dots(number, "Rachunki bankowe firmy", &TransferEntry::pickPayerAccount);
    lines.names(name, "Nazwa zleceniodawcy 1", "Nazwa zleceniodawcy 2", "Kontrahenci", &TransferEntry::pickPayer);
}

static QStringList zusNames(bool newer)
{
    QStringList names;
    for (const ZusAccount &account : zusAccounts())
        if (IsAllDigits(QString(account.code)) != newer)
            names << account.name;
    return names;
}

void TransferEntry::makeNewZus()
{
    Page &page = m_pages[NewZus];
    Lines lines(*this, page, NewZus);
    auto *kind = new NamesCombo(m_source, "Nr rachunku ZUS", zusNames(true));
    kind->MayClear = false;
    m_officeAccount = {lines.row({{"", kind}}), shownField(m_source, "Nr rachunku bankowego ZUS")};
    lines.add("Rodzaj składki", m_officeAccount[0]);
    lines.add("Nr rachunku bankowego ZUS", m_officeAccount[1]);
    m_ownZusAccount = lines.account("Liczba kontrolna rachunku składkowego");
    lines.add("Nr rachunku składkowego płatnika (od 2018 r.)", m_ownZusAccount);
    lines.form(true);
    addPayer(lines, page, "Nr rachunku bankowego płatnika / kwota słownie",
             "Nazwa skrócona płatnika lub nazwisko i imie płatnika");
    lines.contribution({"Typ 2 ident.", "Drugi identyfikator płatnika", "Typ wpł.", "Deklaracja", "Nr dekl."}, "A",
                       "opłata dodatkowa za błędy płatnika");
    QWidget *decision = lines.field({"", "Tytułem 2"});
    lines.add("Nr decyzji / umowy / tytułu wykonawczego", decision);
    page.first = kind;
}

void TransferEntry::makeOldZus()
{
    Page &page = m_pages[OldZus];
    Lines lines(*this, page, OldZus);
    lines.add({}, new QLabel("Zakład Ubezpieczeń Społecznych\nNależności z tytułu składek"));
    auto *kind = new NamesCombo(m_source, "Nr rachunku ZUS", zusNames(false));
    kind->MayClear = false;
    lines.add("nr rachunku ZUS", lines.row({{"l.k.", lines.narrow({"", "Lk"}, 2)}, {"10101023-26-139-", kind}}));
    lines.form(true);
    addPayer(lines, page, "nr rachunku zleceniodawcy", "nazwa skrócona płatnika lub nazwisko i imię płatnika");
    lines.contribution({"Typ id.uzup.", "Identyfikator uzupełniający płatnika", "typ wpł.", "deklaracja", "nr dekl."},
                       "K", "należności po kontroli");
    page.first = kind;
}

// --- The row

TransferEntry::Kind TransferEntry::kindOfRow() const
{
    switch (TransferKind(table()["Rodzaj"].asInteger())) {
    case TransferKind::Tax:
        return Tax;
    case TransferKind::Zus:
        return table()["Data"].asDate() >= newZusAccounts ? NewZus : OldZus;
    default:
        return Ordinary;
    }
}

QWidget *TransferEntry::firstControl() const
{
    return page().first;
}

void TransferEntry::follow()
{
    if (!table().active())
        return;
    if (const Kind kind = kindOfRow(); kind != currentIndex()) {
        setCurrentIndex(kind);
        Q_EMIT pageChanged();
    }
    followForm();
    followIdentifier();
    followHints();
}

/// A button "..." that makes no sense now goes, and with it the key that presses it.
static void offer(QAction *action, bool offered)
{
    if (!action)
        return;
    action->setEnabled(offered);
    for (QObject *shown : action->associatedObjects())
        if (auto *button = qobject_cast<QToolButton *>(shown))
            button->setVisible(offered);
}

void TransferEntry::followForm()
{
    const Page &now = page();
    const bool isDeposit = table()["WP"].asString() == "W";
    now.payerAccount->setVisible(!isDeposit);
    now.inWords->setVisible(isDeposit);
    now.payerLabel->setText(isDeposit ? QString("kwota słownie") : now.payerText);
    if (isDeposit)
        now.inWords->setText(
            CurrencyInWords(m_words ? Words::Hundredths : Words::Syllables, table()["Kwota"].asCurrency().rounded()));
    offer(now.pickPayerAccount, !isDeposit && isOwnFirm());
    offer(now.pickPayeeAccount, paysItself() || (HasBankAccountMarker() && !table()["@IOdbiorca"].isNull()));
    if (currentIndex() == Tax)
        now.fields->control("@IRodzajRachunku")->setEnabled(!table()["@IOdbiorca"].isNull());
    if (currentIndex() == NewZus) {
        const bool own = isToOwnZusAccount(currentRow(table()));
        for (QWidget *control : m_officeAccount)
            showWithLabel(*control, !own);
        showWithLabel(*m_ownZusAccount, own);
    }
}

/// Taxes have one box for the NIP and for what takes its place.
void TransferEntry::followIdentifier()
{
    if (currentIndex() != Tax)
        return;
    auto &edit = dynamic_cast<DBControl &>(*m_identifier);
    const QString field = table()["Typ identyfikatora"].asString() == "N" ? "NIP płatnika" : "Identyfikator uzupełn.";
    if (edit.fieldName() != field)
        edit.bind(&m_source, field);
}

/// The number of another kind: the firm's own, or one to be typed.
void TransferEntry::takeIdentifier(const QString &kind)
{
    if (kind == "N")
        table()["NIP płatnika"] = DigitsOnly(DM().CurrentFirmValue("NIP").toString());
    else
        table()["Identyfikator uzupełn."] = kind == "R" ? DM().CurrentFirmValue("REGON").toString() : QString();
}

// --- Hints

static QString checkDigitsHint(const QString &whose, const QString &typed, const QString &account)
{
    const QString right = NrbCheckDigits(account, AccountText::WithoutCheckDigits);
    return typed.isEmpty() || typed == right ? "Liczba kontrolna rachunku " + whose + " (" + right + ')'
                                             : "BŁĄD! Prawidłowa liczba kontrolna to: " + right;
}

QString TransferEntry::bankHint(const QString &number)
{
    if (number != m_bank.first)
        m_bank = {
            number,
            database()
                .value(R"(SELECT "Nazwa" FROM bin."BANK" WHERE "Nr banku" IN (?1,?2,?3,?4) ORDER BY "@I" LIMIT 1)",
                       {number, number + '-', number.left(4) + ' ' + number.mid(4),
                        number.left(4) + ' ' + number.mid(4) + '-'})
                .toString()};
    return number.size() < 8 || m_bank.second.isEmpty() ? "Nieokreślony lub nieznany numer banku" : m_bank.second;
}

void TransferEntry::hint(const char *field, const QString &text)
{
    if (QWidget *control = page().fields->control(field))
        control->setToolTip(text);
}

void TransferEntry::followHints()
{
    if (!isVisible())
        return;
    const auto text = [this](const char *field) { return table()[field].asString(); };
    const QString payer = text("Nr rachunku zleceniodawcy");
    const QString payee = currentIndex() == OldZus ? "10101023-26-139-" + text("Nr rachunku ZUS")
                                                   : text("Nr banku") + text("Nr rachunku odbiorcy");
    hint("Lk", checkDigitsHint("odbiorcy", text("Lk"), payee));
    hint("ZLk", checkDigitsHint("zleceniodawcy", text("ZLk"), payer));
    hint("Nr rachunku zleceniodawcy", bankHint(DigitsOnly(payer).left(8)));
    if (currentIndex() != OldZus)
        hint("Nr banku", bankHint(text("Nr banku")));
}
