#pragma once

#include "firms/konwertkontr.h"
#include <QDialog>

class QCheckBox;
class QLabel;
class QProgressBar;

/// "Konwersja bibliotek": lists the dictionaries of the current firm that are to move, moves them at "Start", and
/// offers the report where something failed or the libraries differed.
class TfrmKonwert00 : public QDialog {
public:
    static void Execute(const Libraries &wanted);

private:
    explicit TfrmKonwert00(const Libraries &wanted);

    struct Line {
        TKonwertKontr::Stage stage;
        QString table;
        QLabel *label;
        QCheckBox *done;
    };
    QLayout *makeLines();
    void btnViewReportClick();
    void RunConversion();
    void showWork(TKonwertKontr::Stage stage, const QString &table);
    void showEnd(bool converted);

    TKonwertKontr m_engine;
    QList<Line> m_lines;
    bool m_hasRun = false;
    QProgressBar *m_progress;
    QPushButton *btnViewReport;
    QPushButton *btnOk;
};
