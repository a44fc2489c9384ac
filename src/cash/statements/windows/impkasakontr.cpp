/*
 * Lets the user say whose a payment is, with the text and the amount of the operation in view.
 * ContractorChoice keeps the chosen key in a memory table of one row, and its boxes, account field
 * and card all follow from that key. The dialog around it serves a running import and a single
 * item of a report: the mode sets titles and buttons, and the two static methods turn the outcome
 * into an answer.
 */
#include "cash/statements/windows/impkasakontr.h"

#include "base/formats.h"
#include "contractors/windows/kontrah.h"
#include "core/opendatabase.h"
#include "ui/controls/controllooks.h"
#include "ui/controls/dbcontrols.h"
#include "ui/controls/guarded.h"
#include "ui/controls/helpkey.h"
#include "ui/controls/icons.h"
#include "ui/controls/lookupcombo.h"
#include "ui/dialogs/arrowmeanwhile.h"
#include "ui/windows/gridwindow.h"
#include <QBoxLayout>
#include <QFormLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QMenu>
#include <QPushButton>
#include <QToolButton>

using Reply = StatementUser::Reply;

/// A text that is only looked at.
static QPlainTextEdit *shownText(const QString &text, int lines, const QString &hint = {})
{
    auto *memo = new QPlainTextEdit(text);
    memo->setReadOnly(true);
    // Tab passes over the text, but a click still lets the user select and copy from it.
    memo->setFocusPolicy(Qt::ClickFocus);
    memo->setToolTip(hint);
    // Room for the given number of lines and 12 pixels more: 5 lines of 15 pixels make 87.
    memo->setFixedHeight(memo->fontMetrics().lineSpacing() * lines + 12);
    return memo;
}

// The row stores only "@IKontrah". Short name, tax number and bank account are lookups in KONTRAH
// by that key, so they can't disagree with each other.
ContractorChoice::ContractorChoice()
    : m_row(database(), {{"@IKontrah", FieldType::Integer}}), m_card(shownText({}, 5, "Pełne dane nabywcy"))
{
    for (const auto &[field, column] : {std::pair{"Skrot", "Skrot"}, {"NIP", "Nip"}, {"BankKonto", "BankKonto"}})
        m_row.addField({field, FieldType::Text, 50}, Field::Kind::Lookup).lookup = {
            .from = "KONTRAH", .key = "@IKontrah", .fromKey = "@I", .result = column};
    // The one row must exist before a control is bound to it. The handler is added after post(),
    // so setting up the row doesn't yet ask for the card.
    m_row.open();
    m_row.append();
    m_row.post();
    m_row["@IKontrah"].onChange += [this](Field &) { showCard(); };
    m_source.setDataset(&m_row);

    auto *name = new QzDBLookupComboBox(m_source, "Skrot");
    name->setToolTip("Skrót nazwy kontrahenta");
    offerContractors(*name);
    auto *nip = new QzDBLookupComboBox(m_source, "NIP");
    nip->setToolTip("NIP konrahenta");
    offerContractors(*nip, "Nip");
    auto *layout = bareLayout<QFormLayout>(this);
    layout->addRow("&Skrót nazwy", name);
    layout->addRow("&NIP", nip);
    layout->addRow(m_card);
    layout->addRow("Nr konta bankowego", shownField(m_source, "BankKonto"));
    // setFocus() on the whole widget thus lands in the box with the short name.
    setFocusProxy(name);
    if (enterMovesFocus())
        for (QWidget *control : {name, nip})
            control->installEventFilter(this);
}

// The boxes are child widgets, which ~QWidget deletes only after m_source and m_row are gone, so
// the source lets go of the table first.
ContractorChoice::~ContractorChoice()
{
    m_source.setDataset(nullptr);
}

// The type is tested first, which makes the cast to QKeyEvent valid. The filter is installed only
// on the two boxes, and only if the user's settings let Enter move the focus.
bool ContractorChoice::eventFilter(QObject *control, QEvent *event)
{
    return event->type() == QEvent::KeyPress
        && enterKey(static_cast<QWidget &>(*control), static_cast<QKeyEvent &>(*event));
}

// Sets the key from outside. 0 or less clears the field, which contractor() then reports as 0.
void ContractorChoice::choose(int contractor)
{
    m_row.edit();
    if (contractor > 0)
        m_row["@IKontrah"] = contractor;
    else
        m_row["@IKontrah"].clear();
    m_row.post();
}

// Runs at each change of the key, whether it comes from a box or from choose().
void ContractorChoice::showCard()
{
    m_card->setPlainText(
        database()
            .value("SELECT \"Dane\" FROM " + dataModule<TKDM>().KontrT.sqlName() + R"( WHERE "@I"=?1)", {contractor()})
            .toString());
}

TfrmImpKasaKontr::TfrmImpKasaKontr(Mode mode, const QString &texts, Currency amount, int contractor, QWidget *parent)
    : QDialog(parent), m_contractor(new ContractorChoice)
{
    setObjectName("frmImpKasaKontr");
    setWindowTitle(mode == Mode::Import ? "Wybierz kontrahenta" : "Określ kontrahenta");
    setWindowIcon(themeIcon("document-import"));
    addHelpKey(*this, "2010");

    auto *details = new QFormLayout;
    details->addRow(new QLabel("Opis operacji"));
    details->addRow(shownText(texts, 7));
    auto *sum = new QLabel(formatAmount(amount));
    QFont bold = font();
    bold.setBold(true);
    sum->setFont(bold);
    details->addRow("Kwota", sum);
    // The sign tells the kind: 120.00 is "Przychód", -35.50 is "Rozchód". An item of a report has
    // no such row.
    if (mode == Mode::Import)
        details->addRow("Rodzaj operacji", new QLabel(amount > 0 ? "Przychód" : "Rozchód"));
    auto *group = new QGroupBox("Kontrahent odpowiadający opisowi operacji");
    auto *inside = new QVBoxLayout(group);
    inside->addWidget(m_contractor);
    auto *layout = new QVBoxLayout(this);
    layout->addLayout(details);
    layout->addWidget(group);
    // Must come after the layout is made, because addButtons() adds its row to layout().
    addButtons(mode);
    setMinimumWidth(fontMetrics().averageCharWidth() * 75);
    // Done last, when the card and the boxes are there to show the contractor handed in.
    m_contractor->choose(contractor);
    m_contractor->setFocus();
}

void TfrmImpKasaKontr::addButtons(Mode mode)
{
    auto *buttons = new QHBoxLayout;
    buttons->addStretch();
    // Makes a handler for each button that ends without a contractor. It notes the reply before
    // reject(), so the caller can tell skipping from breaking off although both reject the dialog.
    const auto end = [this](Reply reply) {
        return [this, reply] {
            m_reply = reply;
            reject();
        };
    };
    QPushButton *ok = commandButton(mode == Mode::Import ? "&Wybierz" : "&OK", [this] { choose(); });
    stopsEnter(*ok);
    buttons->addWidget(ok);
    if (mode == Mode::Import) {
        buttons->addWidget(commandButton("P&omiń", end(Reply::Skip)));
        auto *more = new QToolButton;
        more->setArrowType(Qt::DownArrow);
        more->setPopupMode(QToolButton::InstantPopup);
        more->setStyleSheet("QToolButton::menu-indicator { image: none; }"); // the arrow is there already
        auto *menu = new QMenu(more);
        addEntry(*menu, "Pomiń w bieżącej operacji", end(Reply::Skip));
        addEntry(*menu, "Pomiń we wszystkich kolejnych", end(Reply::SkipAll));
        more->setMenu(menu);
        buttons->addWidget(more);
    }
    buttons->addWidget(commandButton(mode == Mode::Import ? "&Przerwij" : "&Anuluj", end(Reply::Break)));
    // The cast holds because the constructor gave the dialog a QVBoxLayout.
    static_cast<QBoxLayout *>(layout())->addLayout(buttons);
}

// The only way to accept. Without a contractor it throws before m_reply changes.
void TfrmImpKasaKontr::choose()
{
    if (m_contractor->contractor() == 0)
        throw Error("Nieokreślony kontrahent");
    m_reply = Reply::Chosen;
    accept();
}

// The key is handed over with every reply, so a contractor may be given even with Skip or Break;
// the reply tells whether he counts. Esc leaves m_reply at its first value, Break.
StatementUser::Choice TfrmImpKasaKontr::ChooseForImport(const StatementEntry &entry, QWidget *parent)
{
    const ArrowMeanwhile arrow;
    TfrmImpKasaKontr dialog(Mode::Import, entry.texts, entry.amount, 0, parent);
    dialog.exec();
    return {dialog.m_reply, dialog.m_contractor->contractor()};
}

// Here the reply isn't read; only an accepted dialog gives a contractor.
int TfrmImpKasaKontr::ChooseForCashItem(const QString &texts, Currency amount, int contractor, QWidget *parent)
{
    TfrmImpKasaKontr dialog(Mode::CashItem, texts, amount, contractor, parent);
    return dialog.exec() == Accepted ? dialog.m_contractor->contractor() : 0;
}
