#include "maintenance/windows/verifydb.h"

#include "base/errors.h"
#include "base/formats.h"
#include "base/text.h"
#include "core/exceptions.h"
#include "core/messages.h"
#include "core/sessionlog.h"
#include "ui/controls/guarded.h"
#include "ui/controls/helpkey.h"
#include <QApplication>
#include <QCheckBox>
#include <QGroupBox>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QVBoxLayout>

TVerifyDbF::TVerifyDbF(QWidget *parent)
    : QDialog(parent), DaneOgolne(new QCheckBox("Ogólne")), DaneAktualnejFirmy(new QCheckBox("Aktualna firma")),
      DaneWszystkichFirm(new QCheckBox("Wszystkie firmy")),
      VerifyDbBox(new QCheckBox("&Weryfikacja struktury plików i indeksów")),
      RebuildRIBox(new QCheckBox("&Odbudowa powiązań relacyjnych")),
      StartBtn(commandButton("&Start", [this] { StartBtnClick(); })),
      BreakBtn(commandButton("&Przerwij", [this] { reject(); })),
      CloseBtn(commandButton("&Zakończ", [this] { reject(); })), m_progress(new QWidget), TitleLbl(new QLabel),
      ProgressBar(new QProgressBar), lblProc(new QLabel), lblCzas(new QLabel), CurrentPlikLbl(new QLabel)
{
    setObjectName("VerifyDbF");
    setWindowTitle("Weryfikacja bazy danych");
    addHelpKey(*this, "1505");
    arrange();
    StartBtn->setDefault(true);
    for (QCheckBox *box : {DaneOgolne, DaneAktualnejFirmy, VerifyDbBox})
        box->setChecked(true);
    connect(DaneAktualnejFirmy, &QCheckBox::clicked, this, [this] { DaneWszystkichFirm->setChecked(false); });
    connect(DaneWszystkichFirm, &QCheckBox::clicked, this, [this] { DaneAktualnejFirmy->setChecked(false); });
    connect(RebuildRIBox, &QCheckBox::clicked, this, &TVerifyDbF::enableBoxes);
}

static QGroupBox *groupOf(const QString &title, const QList<QCheckBox *> &boxes)
{
    auto *group = new QGroupBox(title);
    auto *layout = new QVBoxLayout(group);
    for (QCheckBox *box : boxes)
        layout->addWidget(box);
    return group;
}

void TVerifyDbF::arrange()
{
    QFont underlined = font();
    underlined.setUnderline(true);
    TitleLbl->setFont(underlined);
    ProgressBar->setTextVisible(false);
    CurrentPlikLbl->setTextFormat(Qt::PlainText);
    CurrentPlikLbl->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred); // the window keeps its width
    auto *progress = bareLayout<QGridLayout>(m_progress);
    progress->addWidget(TitleLbl, 0, 0, 1, 2, Qt::AlignCenter);
    progress->addWidget(CurrentPlikLbl, 1, 0, 1, 2);
    progress->addWidget(ProgressBar, 2, 0, 1, 2);
    progress->addWidget(lblCzas, 3, 0);
    progress->addWidget(lblProc, 3, 1, Qt::AlignRight);

    auto *buttons = new QHBoxLayout;
    for (QPushButton *button : {StartBtn, BreakBtn, CloseBtn})
        buttons->addWidget(button);
    auto *layout = new QVBoxLayout(this);
    layout->addStrut(fontMetrics().horizontalAdvance(u'X') * 44);
    layout->addWidget(groupOf("Rodzaj danych", {DaneOgolne, DaneAktualnejFirmy, DaneWszystkichFirm}));
    layout->addWidget(groupOf("Zakres weryfikacji", {VerifyDbBox, RebuildRIBox}));
    layout->addLayout(buttons);
    layout->addWidget(m_progress);
    layout->setSizeConstraint(QLayout::SetFixedSize);
}

bool TVerifyDbF::Execute(Verification &verification, bool hasFirm, const std::function<void()> &closeDatabase)
{
    m_verification = &verification;
    m_hasFirm = hasFirm;
    m_closeDatabase = closeDatabase;
    verification.begin = [this](int steps) { VerifyProgressStart(steps); };
    verification.step = [this](const QString &file, const QString &title) { VerifyProgressStep(file, title); };
    if (!hasFirm && DaneAktualnejFirmy->isChecked()) {
        DaneAktualnejFirmy->setChecked(false);
        DaneWszystkichFirm->setChecked(true);
    }
    setRunning(false);
    return exec() == Accepted;
}

void TVerifyDbF::showFirm(const QString &name)
{
    DaneAktualnejFirmy->setText(name.isEmpty() ? "Aktualna firma" : "Firma " + QString(name).replace("&", "&&"));
    if (name.isEmpty())
        return;
    RebuildRIBox->setChecked(false);
    DaneAktualnejFirmy->setChecked(true);
    DaneWszystkichFirm->setChecked(false);
}

/// Uses are counted over the whole database.
void TVerifyDbF::enableBoxes()
{
    const bool everything = RebuildRIBox->isChecked();
    if (everything) {
        DaneOgolne->setChecked(true);
        DaneAktualnejFirmy->setChecked(false);
        DaneWszystkichFirm->setChecked(true);
    }
    DaneOgolne->setEnabled(!m_running && !everything);
    DaneAktualnejFirmy->setEnabled(!m_running && !everything && m_hasFirm);
    DaneWszystkichFirm->setEnabled(!m_running && !everything);
    VerifyDbBox->setEnabled(!m_running);
    RebuildRIBox->setEnabled(!m_running);
}

void TVerifyDbF::setRunning(bool running)
{
    m_running = running;
    enableBoxes();
    StartBtn->setEnabled(!running);
    CloseBtn->setEnabled(!running);
    BreakBtn->setEnabled(running);
    (running ? BreakBtn : StartBtn)->setFocus();
    m_progress->setVisible(running);
    TitleLbl->clear();
    CurrentPlikLbl->setText("Przygotowanie do weryfikacji bazy danych...");
}

void TVerifyDbF::reject()
{
    if (m_running)
        m_breakRequested = true;
    else
        QDialog::reject();
}

VerifyScope TVerifyDbF::scope() const
{
    using enum VerifyScope::Firms;
    const auto firms = DaneWszystkichFirm->isChecked() ? All : DaneAktualnejFirmy->isChecked() ? Current : None;
    return {DaneOgolne->isChecked(), firms, VerifyDbBox->isChecked(), RebuildRIBox->isChecked()};
}

void TVerifyDbF::StartBtnClick()
{
    const VerifyScope chosen = scope();
    if (!chosen.general && chosen.firms == VerifyScope::Firms::None)
        throw Error("Nieokreślony rodzaj danych");
    if (!chosen.files && !chosen.useCounters)
        throw Error("Nieokreślony zakres weryfikacji");
    if (!userAgrees("Weryfikacja bazy danych może potrwać kilka minut. Kontynuować?"))
        return;
    bool finished = false;
    showErrors([&] {
        m_closeDatabase();
        setRunning(true);
        m_verification->run(chosen);
        finished = true;
    });
    setRunning(false);
    tellResult(finished);
    done(finished ? Accepted : Rejected);
}

/// What was given up is told also when the run ended early.
void TVerifyDbF::tellResult(bool finished) const
{
    const QString losses = m_verification->losses();
    if (!losses.isEmpty()) {
        LogErrorMsg(losses + "\r\n" + m_verification->lossDetails());
        DetailErrorMsg(losses, m_verification->lossDetails(), true);
    } else if (finished) {
        InfoMsg("Weryfikacja zakończona"
                + (m_verification->copy().isEmpty() ? QString()
                                                    : "\r\n\r\nDane sprzed weryfikacji: " + m_verification->copy()));
    }
}

void TVerifyDbF::VerifyProgressStart(int steps)
{
    ProgressBar->setRange(0, std::max(steps, 1));
    ProgressBar->setValue(0);
    lblProc->setText("0%");
    lblCzas->setText("Pozostało czasu: ");
    m_breakRequested = false;
    m_time.start();
    QApplication::processEvents();
}

void TVerifyDbF::VerifyProgressStep(const QString &file, const QString &title)
{
    TitleLbl->setText(title);
    if (!file.isEmpty()) {
        CurrentPlikLbl->setText("Plik: " + ShortenMiddle(file, 35));
        AdvanceProgress();
    }
    QApplication::processEvents();
    if (std::exchange(m_breakRequested, false) && confirmed("Przerwać weryfikację bazy danych?"))
        throw Error("Weryfikacja bazy danych przerwana");
}

void TVerifyDbF::AdvanceProgress()
{
    const int steps = ProgressBar->maximum();
    const int done = std::min(ProgressBar->value() + 1, steps);
    ProgressBar->setValue(done);
    lblProc->setText(QString::number(qRound(100.0 * done / steps)) + '%');
    const QTime left = QTime(0, 0).addMSecs(int((steps - done) * m_time.elapsed() / done));
    lblCzas->setText("Pozostało czasu: " + left.toString(formats().time));
}
