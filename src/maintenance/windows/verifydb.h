#pragma once

#include "maintenance/verification.h"
#include <QDialog>
#include <QElapsedTimer>

class QCheckBox;
class QLabel;
class QProgressBar;
class QPushButton;

/// Asks what is to be verified, shows the run and tells its result. Its boxes stay as they were for the next time.
class TVerifyDbF : public QDialog {
    Q_OBJECT

public:
    explicit TVerifyDbF(QWidget *parent = nullptr);

    /// Closes itself after one run; true when that ended without an error. `closeDatabase` is called when the user has
    /// confirmed, and may throw. Without `hasFirm` there is no current firm to choose.
    bool Execute(Verification &verification, bool hasFirm, const std::function<void()> &closeDatabase);

    /// Offers this firm in place of the current one; "" offers that again.
    void showFirm(const QString &name);

    void reject() override; ///< during the run: asks for a break

private:
    void arrange();
    void enableBoxes();
    VerifyScope scope() const;
    void StartBtnClick();
    void setRunning(bool running);
    void tellResult(bool finished) const;
    void VerifyProgressStart(int steps);
    void VerifyProgressStep(const QString &file, const QString &title);
    void AdvanceProgress();

    QCheckBox *DaneOgolne;
    QCheckBox *DaneAktualnejFirmy;
    QCheckBox *DaneWszystkichFirm;
    QCheckBox *VerifyDbBox;
    QCheckBox *RebuildRIBox;
    QPushButton *StartBtn;
    QPushButton *BreakBtn;
    QPushButton *CloseBtn;
    QWidget *m_progress; ///< holds the five below
    QLabel *TitleLbl;
    QProgressBar *ProgressBar;
    QLabel *lblProc;
    QLabel *lblCzas;
    QLabel *CurrentPlikLbl;

    Verification *m_verification = nullptr; ///< while it shows
    std::function<void()> m_closeDatabase;
    bool m_hasFirm = true;
    bool m_running = false;
    bool m_breakRequested = false;
    QElapsedTimer m_time;
};
