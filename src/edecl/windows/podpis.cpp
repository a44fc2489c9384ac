/*
 * Takes one stored e-declaration through signing, sending and fetching its receipt. The window
 * asks the Filing which steps are possible now and redraws itself from it after each step. Steps
 * started by a button or by the timer pass through run(), which admits one at a time, shows the
 * new state and then decides when to ask for the receipt again. The table row is read anew only
 * after the window and its Filing are gone.
 */
#include "edecl/windows/podpis.h"

#include "base/dates.h"
#include "base/formats.h"
#include "core/messages.h"
#include "core/progress.h"
#include "core/requiredvalues.h"
#include "core/session.h"
#include "edecl/receipt.h"
#include "edecl/receiptpage.h"
#include "edecl/windows/certificatebox.h"
#include "ui/controls/guarded.h"
#include "ui/controls/helpkey.h"
#include <QApplication>
#include <QFormLayout>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRegularExpression>
#include <QScopeGuard>

namespace {

/// "VAT-7 za Czerwiec 2014", "VAT-7K za II kwartał 2014", as the document calls itself.
QString titleOf(const StoredDeclaration &declaration, EdekTyp type)
{
    // The title is taken from the document where it can be, and from the row only where the
    // document does not tell.
    static const QRegularExpression code("kodSystemowy=\"([^\" ]+)"), quarter("<Kwartal[^>]*>(\\d)<");
    const QString document = QString::fromUtf8(declaration.document);
    const auto form = code.match(document), ofQuarter = quarter.match(document);
    // The row counts months from 0, so 5 becomes 6 for June; a missing month gives -1 + 1 = 0, and
    // the title then names only the year. A quarter found in the document goes before any month.
    const int month = monthInDocument(declaration.document).value_or(declaration.month.value_or(-1) + 1);
    const QString period = ofQuarter.hasMatch() ? MonthRoman(ofQuarter.captured(1).toInt()) + " kwartał "
        : month > 0                             ? MonthName(month) + ' '
                                                : QString();
    return (type == EdekTyp::Vat7 && form.hasMatch() ? form.captured(1) : EdekTypName(int(type))) + " za " + period
        + QString::number(declaration.year);
}

QLabel *textLabel()
{
    auto *label = new QLabel;
    label->setTextFormat(Qt::PlainText); // texts of others
    label->setWordWrap(true);
    label->setTextInteractionFlags(Qt::TextSelectableByMouse);
    return label;
}

} // namespace

void signAndSend(QzTable &declarations, EdekTyp type, const QByteArray &document, bool correction)
{
    declarations.finishEdit();
    {
        // The inner block ends the Filing before the table is refreshed.
        Filing filing(declarations.databaseName(), declarations.tableName(), declarations["@I"].asInteger(), type);
        // An empty document means going on with the one already stored; the check below catches a
        // row that has none.
        if (!document.isEmpty())
            filing.replace(document, correction);
        if (filing.stored().document.isEmpty())
            throw Error("Dla tej deklaracji nie utworzono jeszcze e-deklaracji.");
        TfrmPodpis(filing, type, QApplication::activeWindow()).exec();
    }
    declarations.refresh();
}

TfrmPodpis::TfrmPodpis(Filing &filing, EdekTyp type, QWidget *parent)
    : QDialog(parent), m_filing(filing), m_certificates(new CertificateBox), m_state(textLabel()),
      m_signer(textLabel()), m_number(textLabel()), m_answer(textLabel()), m_contents(new QPlainTextEdit),
      m_sign(new QPushButton("&Podpisz")), m_send(new QPushButton("&Wyślij")), m_ask(new QPushButton("Pobierz &UPO")),
      m_print(new QPushButton("&Drukuj UPO")), m_discard(new QPushButton("U&suń e-deklarację")),
      m_close(new QPushButton("&Zamknij"))
{
    setWindowTitle("e-Deklaracja " + titleOf(filing.stored(), type));
    addHelpKey(*this, "645");
    auto *page = new QVBoxLayout(this);
    if (session().diagnostics) {
        auto *warning = new QLabel("<b>Tryb diagnostyczny: dokument trafi tylko do systemu testowego.</b>");
        warning->setTextFormat(Qt::RichText);
        page->addWidget(warning);
    }
    auto *rows = new QFormLayout;
    rows->addRow("Stan:", m_state);
    rows->addRow("Podpis:", m_signer);
    rows->addRow("Numer referencyjny:", m_number);
    rows->addRow("Odpowiedź bramki:", m_answer);
    page->addLayout(rows);
    m_contents->setReadOnly(true);
    m_contents->setTabChangesFocus(true);
    m_contents->setFixedHeight(fontMetrics().lineSpacing() * 9);
    page->addWidget(m_contents);
    page->addWidget(m_certificates);
    page->addStretch();
    auto *buttons = new QHBoxLayout;
    for (QPushButton *button : {m_sign, m_send, m_ask, m_print, m_discard, m_close})
        buttons->addWidget(button);
    page->addLayout(buttons);
    setMinimumWidth(sizeHint().width());

    const auto onClick = [this](QPushButton *button, void (TfrmPodpis::*step)()) {
        connect(button, &QPushButton::clicked, this, [this, step] { run([this, step] { (this->*step)(); }); });
    };
    onClick(m_sign, &TfrmPodpis::sign);
    onClick(m_send, &TfrmPodpis::send);
    onClick(m_ask, &TfrmPodpis::askForReceipt);
    onClick(m_discard, &TfrmPodpis::discard);
    // Printing changes nothing in the filing, so it does without run(). The record is fetched at
    // the click, because the receipt may have arrived after the window was opened.
    connect(m_print, &QPushButton::clicked, this, [this] {
        const StoredDeclaration &stored = m_filing.stored();
        guarded([&] { showUpo(stored.owner ? QString() : session().firm().name, stored.receipt); });
    });
    connect(m_close, &QPushButton::clicked, this, &QDialog::reject);
    // It fires once only, as waitForReceipt() picks a new interval after each step.
    m_nextQuestion.setSingleShot(true);
    connect(&m_nextQuestion, &QTimer::timeout, this, [this] { run([this] { askForReceipt(); }); });

    if (filing.maySign())
        m_certificates->readCards();
    showState();
}

// --- The steps

/// Whatever a step ends with, the window shows what is stored now.
void TfrmPodpis::run(const std::function<void()> &step)
{
    // A click or the timer may come in while a step waits. It is dropped, not queued; nothing is
    // lost for the timer, since the running step ends in waitForReceipt(), which sets it again.
    if (m_busy) // a step waits for the network
        return;
    m_busy = true;
    guarded(step);
    m_busy = false;
    showState();
    waitForReceipt();
}

void TfrmPodpis::sign()
{
    SignatureCard &card = m_certificates->login();
    // Set up only after login() has succeeded, it logs out even when signing throws.
    const auto atEnd = qScopeGuard([this] { m_certificates->logout(); });
    m_filing.SignDocument(card);
}

void TfrmPodpis::send()
{
    if (m_filing.isOutdated())
        goOnOnlyIfConfirmed("Po podpisaniu tej e-deklaracji zmieniły się kwoty deklaracji, a urząd dostanie poprzednie."
                            "\r\n\r\nLepiej usunąć e-deklarację i utworzyć ją na nowo. Jeżeli próbowano ją już wysłać, "
                            "mogła dotrzeć do urzędu: wtedy wyślij ją bez zmian, a potem złóż korektę."
                            "\r\n\r\nWysłać ją mimo to?");
    const Progress waiting(0, 1, windowTitle(), "Wysyłanie dokumentu");
    m_filing.SendSignedDocument();
    // Reached only when sending did not throw; the waits then start again from the shortest.
    m_questions = 0;
}

void TfrmPodpis::askForReceipt()
{
    const Progress waiting(0, 1, windowTitle(), "Pobieranie UPO");
    m_filing.RequestUpo();
}

void TfrmPodpis::discard()
{
    // A refused document is known to have been turned down, so the warning that it may have
    // reached the office is left out.
    const QString sent = m_filing.isRefused() ? "" : " Jeżeli próbowano ją wysłać, mogła już dotrzeć do urzędu.";
    if (confirmed("Usunąć tę e-deklarację? Będzie można utworzyć ją na nowo." + sent))
        m_filing.discard();
}

void TfrmPodpis::waitForReceipt()
{
    if (m_filing.stored().status != EdekStatus::Sent || m_filing.isRefused() || m_filing.maySend())
        return m_nextQuestion.stop();
    // With 5, 15, 60 and 600 the first four waits take these seconds in turn, and from the fifth
    // on it is 600 again. Asking by hand also ends here, so it restarts the clock with the next
    // wait. AskAfter must not be empty, because last() needs an element.
    m_nextQuestion.start(AskAfter.value(m_questions, AskAfter.last()) * 1000);
    ++m_questions;
}

void TfrmPodpis::done(int result)
{
    // The window stays open while a step is running, since that step still uses it.
    if (m_busy)
        return;
    // Stopped before the question below, so the timer cannot start a step while the user is
    // answering. The window closes afterwards even if he keeps the document.
    m_nextQuestion.stop();
    guarded([this] {
        if (m_filing.isRefused() && userAgrees("Deklaracja zawiera błędy. Czy chcesz ją skasować?"))
            m_filing.discard();
    });
    QDialog::done(result);
}

// --- What is shown

void TfrmPodpis::showState()
{
    const StoredDeclaration &stored = m_filing.stored();
    // The texts are picked by the number of the status and must stay in the order of EdekStatus; a
    // number beyond the list gives an empty text.
    static const QStringList states{"Niepodpisana", "Podpisana, niewysłana", "Wysłana, bez potwierdzenia (UPO)",
                                    "Potwierdzona"};
    QString state = stored.document.isEmpty() ? "Usunięta" : states.value(int(stored.status));
    // Refusal has no entry among the states, so it is tested first and replaces the text.
    if (m_filing.isRefused())
        state = "Odrzucona przez urząd";
    else if (stored.status == EdekStatus::Sent)
        state += ". Korektę można złożyć dopiero po potwierdzeniu.";
    else if (stored.status == EdekStatus::Confirmed)
        state +=
            ", wpłynęła " + formatDateTime(ParseSigningTime(stored.receipt)) + ".\r\n" + signatureFault(stored.receipt);
    m_state->setText(state);
    m_signer->setText(stored.hasAuthorizationData() ? "Dane autoryzujące" : stored.signedBy);
    m_number->setText(stored.refId);
    // The bare status number is shown only when the gateway left no words and the number is above
    // 0.
    m_answer->setText(m_filing.gateAnswer().isEmpty() && stored.gateStatus > 0 ? QString::number(stored.gateStatus)
                                                                               : m_filing.gateAnswer());

    // The order matters: the first possible step becomes the default button.
    const std::pair<QPushButton *, bool> possible[]{
        {m_sign, m_filing.maySign()},
        {m_send, m_filing.maySend()},
        {m_ask, m_filing.mayAsk()},
        {m_print, stored.status == EdekStatus::Confirmed},
        {m_discard, stored.status == EdekStatus::Signed || m_filing.isRefused()}};
    m_certificates->setVisible(m_filing.maySign());
    // The contents are shown while the document may be signed, or while it may be sent without
    // having been signed.
    const bool leaves = m_filing.maySign() || (m_filing.maySend() && stored.status == EdekStatus::None);
    m_contents->setVisible(leaves); // who signs sees what
    if (leaves)
        m_contents->setPlainText(contentsOf(stored.document));
    QPushButton *next = m_close;
    // Discarding is passed over, so that Enter does not delete; with nothing else possible, Close
    // stays the default.
    for (const auto &[button, may] : possible) {
        button->setEnabled(may);
        if (may && next == m_close && button != m_discard)
            next = button;
    }
    // The labels wrap, so the height needed depends on the width. The window only grows here and
    // does not shrink again for a shorter answer.
    if (const int needed = layout()->totalHeightForWidth(width()); needed > height())
        resize(width(), needed); // the gateway may have much to say
    // Before signing, the focus goes to the certificates, while Enter still belongs to the default
    // button.
    next->setDefault(true);
    (m_filing.maySign() ? static_cast<QWidget *>(m_certificates) : next)->setFocus();
}
