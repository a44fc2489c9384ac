#pragma once

#include <QDialog>
#include <QElapsedTimer>

class QCheckBox;
class QLabel;
class QLineEdit;
class QProgressBar;
class QPushButton;
class QVBoxLayout;

/// What the two windows of buffer files have in common: the file, the buttons, and how far the work is. It closes the
/// program for nobody: whoever shows it does what follows.
class BufferDialog : public QDialog {
    Q_OBJECT

public:
    void reject() override; ///< not while it works

protected:
    BufferDialog(const QString &title, const QString &text, const QString &breakQuestion, QWidget *parent);

    virtual void btnStartClick() = 0;
    virtual QString chooseFile() = 0; ///< in a file dialog; "" when the user gives up

    QString typedFile() const; ///< without quotation marks, with "/"
    /// Runs `work` with the buttons turned round.
    void run(int records, const std::function<void()> &work);
    void showFirm(const QString &name);
    void beginStep(const QString &caption, int records);
    /// Throws `AbortError` when the user broke the work off.
    void showLine(int line);

    QLineEdit *edtKatalog;
    QVBoxLayout *m_options; ///< between the file and the buttons
    QPushButton *btnStart;

private:
    void askToBreak();
    void setRunning(bool running);

    QString m_breakQuestion;
    QPushButton *btnPrzerwij;
    QPushButton *btnKoniec;
    QLabel *lblFirma;
    QLabel *lblPlik;
    QLabel *lblCzas;
    QLabel *lblLine;
    QProgressBar *prgPlik;
    QProgressBar *prgPostep;
    QElapsedTimer m_started;
    QElapsedTimer m_shown;
    int m_done = 0;
    int m_doneOfStep = 0;
    bool m_running = false;
    bool m_broken = false;
};
