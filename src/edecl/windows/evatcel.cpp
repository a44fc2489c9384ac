/*
 * Runs the dialog in which the user settles how a declaration is written, and returns his choices
 * as one set of options. The constructor fills the controls from the options given and hides those
 * that the subject makes pointless; after that a change in a radio group only enables, disables or
 * resets others. The amounts are linked by their text signals: a new last advance recalculates the
 * one due, so the order in which they are set matters. The tooltips are worked out once from the
 * subject. On OK the options are read once as a check, and the caller reads them again afterwards.
 */
#include "edecl/windows/evatcel.h"

#include "ui/controls/calcedit.h"
#include "ui/controls/guarded.h"
#include "ui/controls/helpkey.h"
#include "ui/controls/radiobox.h"
#include "ui/dialogs/okcancel.h"
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QVBoxLayout>

using Form = DeclarationSubject::Form;

int DeclarationSubject::incomeYear() const
{
    // An annual return, or a declaration for December (month 11), is taken to be sent in the year
    // after its own, others in the same year. So December 2013 counts as sent in 2014 and gives
    // 2012, while May 2013 gives 2011.
    const bool sentNextYear = form == Form::Pit28 || form == Form::Pit36L || month == 11;
    return year - (sentNextYear ? 1 : 2);
}

/// Which figure of the owner's declaration of that year is meant.
static QString incomeHint(int year)
{
    QString hint = "Kwota przychodu wykazana w zeznaniu lub rocznym obliczeniu\npodatku za rok podatkowy o dwa lata "
                   "wcześniejszy niż rok,\nw którym składana jest ta deklaracja, czyli za rok "
        + QString::number(year) + ".";
    struct Places {
        int year;
        const char *pit28, *pit36L;
    };
    // Box numbers are held for 2010 and 2011 only; for another year the hint ends after its first
    // sentence.
    for (const Places &places :
         {Places{2010, "43 (formularz oznaczony indeksem 15)", "24 lub poz. 29 (formularz oznaczony indeksem 6)"},
          Places{2011, "42 (formularz oznaczony indeksem 16)", "23 lub poz. 28 (formularz oznaczony indeksem 7)"}})
        if (places.year == year)
            hint +=
                QString("\n\nZa kwotę przychodu za rok %1 uważa się:\n- PIT-28: kwotę z poz. %2,\n- PIT-36L: kwotę z "
                        "poz. %3.")
                    .arg(year)
                    .arg(places.pit28, places.pit36L);
    return hint;
}

/// Where PIT-36 of a year has the advances.
struct Pit36Boxes {
    int since, variant;
    const char *due;
    int paid;
};

static const Pit36Boxes &pit36Boxes(int year)
{
    // The rows must run from the newest to the oldest, because the first one whose start is not
    // after the year wins: 2014 gives variant 19, 2012 gives 18 and 2009 gives 17. The last row
    // starts at 0, so the search finds a row for any real year and its result can be dereferenced.
    // A newer variant belongs at the top.
    static constexpr Pit36Boxes boxes[]{{2013, 19, "57 i 89", 196}, {2012, 18, "55 i 85", 188}, {0, 17, "85", 188}};
    return *std::ranges::find_if(boxes, [year](const Pit36Boxes &one) { return year >= one.since; });
}

static QString paidHint(const DeclarationSubject &subject)
{
    const Pit36Boxes &boxes = pit36Boxes(subject.year);
    const QString which = subject.form == Form::Pit28 ? "Kwota wpłaconego ryczałtu (pole nr 109) w formularzu PIT-28."
        : subject.byScale ? QString("Pole Suma zaliczek wpłaconych przez podatnika - nr %1 w formularzu PIT-36(%2).")
                                .arg(boxes.paid)
                                .arg(boxes.variant)
                          : "Pole \"Suma zaliczek wpłaconych przez podatnika\" w formularzu PIT-36L.";
    return which
        + "\nNależy je zmienić, jeśli kwota faktycznie zapłaconych zaliczek różni sie od kwoty wyliczonej przez "
          "program";
}

/// What is typed so far; 0 while that is no amount.
static Currency amountIn(const CalcEdit *edit)
{
    return Currency::fromText(edit->text()).value_or(0);
}

/// The advance due has another number in each variant of the return.
static QString dueHint(const DeclarationSubject &subject)
{
    // The variant grows by one a year but is held between 5 and 10: 2010 gives variant 6 and box
    // 28, 2012 gives 8 and 27, 2013 gives 9 and 17, and 2016 stays at 10.
    const int variant = qBound(5, subject.year - 2004, 10);
    const int box = variant < 7 ? 28 : variant < 9 ? 27 : 17;
    const Pit36Boxes &boxes = pit36Boxes(subject.year);
    const QString which = subject.byScale ? QString("%1 w formularzu PIT36(%2)").arg(boxes.due).arg(boxes.variant)
                                          : QString("%1 w deklaracji PIT36L(%2)").arg(box).arg(variant);
    return "Pole Należna zaliczka - nr " + which
        + ".\nNależy zmienić w przypadku uproszczonej formy odprowadzania zaliczek.";
}

static QString lastAdvanceLabel(const DeclarationSubject &subject)
{
    return subject.quarterly ? "w tym za IV kwartał" : "w tym za grudzień";
}

/// When another amount than the reckoned one belongs there.
static QString lastAdvanceHint(const DeclarationSubject &subject)
{
    // The third text is the bare suffix "L" or nothing, so the same sentence names PIT5L and
    // PIT-36L, or PIT5 and PIT-36 when the tax goes by scale.
    return QString("Domyślnie w polu \"%1\" pojawia się kwota z pola \"Należna zaliczka za %2\"\nz zakładki "
                   "\"Należna zaliczka\" w tabeli Deklaracja PIT5%3.\nJednak w pewnych przypadkach kwota należnej "
                   "zaliczki może być inna niż wyliczona automatycznie przez program.\nNp. wg niektórych interpretacji "
                   "kwota ta nie powinna obejmować różnic remanentowych, a także,\njeśli deklaracja PIT-36%3 jest "
                   "sporządzana przed 20 stycznia, to nie powinno się w niej w ogóle wykazywać należnej zaliczki za "
                   "%4.\nJeśli zgadzasz się z tymi interpretacjami, wpisz samodzielnie odpowiednią kwotę w pole "
                   "\"%1\".\n(kwota inna niż domyślna wyświetlana jest w kolorze czerwonym)")
        .arg(lastAdvanceLabel(subject), subject.quarterly ? "kwartał" : "miesiąc", subject.byScale ? "" : "L",
             subject.quarterly ? "IV kwartał" : "grudzień");
}

TfrmEVatCel::TfrmEVatCel(const DeclarationSubject &subject, const DeclarationOptions &start, QWidget *parent)
    : QDialog(parent), m_subject(subject), m_authorizationByDefault(start.authorizationData),
      grpTypVat(new RadioBox("Rodzaj dokumentu VAT", {subject.vatForm, "VAT-UE", "VAT-UEK"}, Qt::Horizontal)),
      grpTypPodpisu(
          new RadioBox("Typ uwierzytelnienia", {"Podpis elektroniczny", "Dane autoryzujące"}, Qt::Horizontal)),
      grpCel(new RadioBox("Cel złożenia formularza", {"złożenie ", "korekta "}, Qt::Horizontal)),
      ePrevRok(new CalcEdit), eNaleznaZaliczka(new CalcEdit), eOstatniaZaliczka(new CalcEdit),
      eSumaZaliczek(new CalcEdit), memUzasadnienie(new QPlainTextEdit(start.reason))
{
    static const QHash<Form, QString> captions{{Form::Vat7, "e-Deklaracja VAT"},
                                               {Form::Vat12, "e-Deklaracja VAT-12"},
                                               {Form::Pit28, "e-Deklaracja PIT-28"},
                                               {Form::Pit36L, "e-Deklaracja PIT-36L"}};
    // By scale goes before the form, as such a subject has a caption of its own. On paper the
    // first word is cut off, so that "e-Deklaracja VAT-12" becomes "Deklaracja VAT-12".
    setWindowTitle(subject.byScale       ? "PIT-36 - eksport do IPS"
                       : subject.onPaper ? "Deklaracja " + captions[subject.form].section(u' ', 1)
                                         : captions[subject.form]);
    addHelpKey(*this, "645");

    QLabel *lbUzasadnienie = labelFor("Uzasadnienie przyczyn korekty deklaracji", memUzasadnienie);
    memUzasadnienie->setTabChangesFocus(true);
    auto *buttons = new OkCancel(*this, [this] {
        // The result is dropped here; the call is made for its exception, which skips accept().
        options(); // throws when an amount makes no sense
        accept();
    });
    if (subject.form == Form::Pit36L || subject.form == Form::Pit28)
        connect(buttons->addButton("Do&myślne", QDialogButtonBox::ResetRole), &QPushButton::clicked, this, [this] {
            // The order is due, last, paid. The books hold no separate sum of what was paid, so
            // the advances of the year stand for both the first and the third.
            setAdvances({m_subject.advances, m_subject.lastAdvance, m_subject.advances});
        });

    auto *underway =
        new QLabel("Ta deklaracja jest już podpisana lub wysłana, a urząd jej jeszcze nie potwierdził (UPO).\n"
                   "Korektę można złożyć dopiero po otrzymaniu potwierdzenia.");
    underway->setVisible(subject.underway);

    auto *page = new QVBoxLayout(this);
    page->addWidget(grpTypVat);
    page->addWidget(underway);
    page->addWidget(grpTypPodpisu);
    page->addLayout(layOutAmounts());
    page->addWidget(grpCel);
    page->addWidget(lbUzasadnienie);
    page->addWidget(memUzasadnienie, 1);
    page->addWidget(buttons);

    const bool maySign = subject.form != Form::Vat12 && !subject.onPaper;
    grpTypVat->setVisible(subject.form == Form::Vat7);
    grpTypPodpisu->setVisible(maySign && !subject.underway);
    // options() reads this group even when it is hidden, so a form that cannot be signed here must
    // stand at 0, whatever the options given say.
    grpTypPodpisu->choose(maySign && start.authorizationData ? 1 : 0);
    grpCel->choose(start.correction ? 1 : 0);
    grpCel->setVisible(!subject.underway);
    for (QWidget *ofSending : {static_cast<QWidget *>(lbUzasadnienie), static_cast<QWidget *>(memUzasadnienie)})
        ofSending->setVisible(!subject.onPaper && !subject.underway);
    ePrevRok->setValue(start.previousIncome);
    setAdvances(start.advances);
    enableChoices();
    if (memUzasadnienie->isEnabled()) { // what a correction lacks
        memUzasadnienie->selectAll();
        memUzasadnienie->setFocus();
    }
    // The callbacks are attached last, so the choices made above cannot start them; the starting
    // state comes from the direct call of enableChoices().
    grpTypVat->onChange = [this] { documentChosen(); };
    grpTypPodpisu->onChange = [this] { enableChoices(); };
    grpCel->onChange = [this] { enableChoices(); };
}

QFormLayout *TfrmEVatCel::layOutAmounts()
{
    const Form form = m_subject.form;
    auto *rows = new QFormLayout;
    // A row is made for each amount, and one that does not apply is merely hidden, because
    // setAdvances() and options() use the edits for every form. The row must be in the layout
    // before its visibility can be set.
    const auto addRow = [&](const QString &label, CalcEdit *edit, const QString &hint, bool visible) {
        edit->setToolTip(hint);
        rows->addRow(label, edit);
        rows->setRowVisible(edit, visible);
    };
    addRow("Przychód za poprzedni rok", ePrevRok, incomeHint(m_subject.incomeYear()),
           form != Form::Vat12 && !m_subject.onPaper && !m_subject.underway);
    addRow("Należna zaliczka", eNaleznaZaliczka, dueHint(m_subject), form == Form::Pit36L);
    addRow(lastAdvanceLabel(m_subject), eOstatniaZaliczka, lastAdvanceHint(m_subject), form == Form::Pit36L);
    addRow("Suma wpłaconych zaliczek", eSumaZaliczek, paidHint(m_subject), form == Form::Pit36L || form == Form::Pit28);

    eOstatniaZaliczka->setEnabled(m_subject.year > 2011); // before, that advance was not paid apart
    // The amount due is rebuilt from the books with the last advance exchanged. With 12000 for the
    // year, 1000 of it last, typing 0 gives 11000. It works one way only: typing the amount due
    // leaves the last advance alone, but a later change of the last advance overwrites it.
    connect(eOstatniaZaliczka, &QLineEdit::textChanged, this, [this] {
        eNaleznaZaliczka->setValue(m_subject.advances - m_subject.lastAdvance + amountIn(eOstatniaZaliczka));
    });
    for (CalcEdit *edit : {eNaleznaZaliczka, eOstatniaZaliczka, eSumaZaliczek})
        connect(edit, &QLineEdit::textChanged, this, &TfrmEVatCel::colourChangedAdvances);
    return rows;
}

/// Only VAT-7 can be corrected by the same form, or sent unsigned.
void TfrmEVatCel::documentChosen()
{
    const bool isVat7 = document() == Document::Vat7;
    // Coming back to VAT-7 restores the choice the dialog was opened with, not the one the user
    // made in between.
    grpTypPodpisu->choose(isVat7 && m_authorizationByDefault ? 1 : 0);
    if (!isVat7)
        grpCel->choose(0);
    enableChoices();
}

void TfrmEVatCel::enableChoices()
{
    const bool isVat7 = document() == Document::Vat7;
    grpTypPodpisu->setEnabled(isVat7);
    grpCel->setEnabled(isVat7);
    // A reason can be typed only for a correction; switching back to a first filing disables the
    // text but keeps it.
    memUzasadnienie->setEnabled(isVat7 && grpCel->chosen() == 1);
    // The previous income goes with authorization data, which is choice 1; with a signature it is
    // not asked.
    ePrevRok->setEnabled(grpTypPodpisu->chosen() == 1);
}

void TfrmEVatCel::setAdvances(const Advances &advances)
{
    // The last advance must be set first, since its signal writes the amount due. With 12000 and
    // 1000 in the books, setting 500 as the last advance puts 11500 into the amount due, and the
    // next line replaces that with the value given. The other way round, an amount the user had
    // changed would be lost.
    eOstatniaZaliczka->setValue(advances.last); // changes the one due
    eNaleznaZaliczka->setValue(advances.due);
    eSumaZaliczek->setValue(advances.paid);
    // An edit whose text stays the same sends no signal, so the colours are brought up to date
    // here in any case.
    colourChangedAdvances();
}

/// What differs from the books is red.
void TfrmEVatCel::colourChangedAdvances()
{
    for (auto [edit, computed] : {std::pair(eNaleznaZaliczka, m_subject.advances),
                                  {eOstatniaZaliczka, m_subject.lastAdvance},
                                  {eSumaZaliczek, m_subject.advances}}) {
        // Each pass starts from the dialog's own palette, so an amount typed back to the computed
        // one loses its red.
        QPalette colours = palette();
        if (amountIn(edit) != computed)
            colours.setColor(QPalette::Text, Qt::red);
        edit->setPalette(colours);
    }
}

TfrmEVatCel::Document TfrmEVatCel::document() const
{
    // The chosen index is cast directly, so the captions of the radio group must stay in the order
    // of the Document values.
    return Document(grpTypVat->chosen());
}

DeclarationOptions TfrmEVatCel::options() const
{
    // The values are matched by position and must follow the order of the fields in
    // DeclarationOptions. Hidden and disabled controls are read as well, so a reason may come back
    // although no correction is chosen. Amounts are taken with value() and not amountIn(), which
    // would quietly turn unreadable text into 0.
    return {grpCel->chosen() == 1,
            memUzasadnienie->toPlainText(),
            grpTypPodpisu->chosen() == 1,
            ePrevRok->value(),
            {eNaleznaZaliczka->value(), eOstatniaZaliczka->value(), eSumaZaliczek->value()}};
}
