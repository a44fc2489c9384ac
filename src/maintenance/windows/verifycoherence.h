#pragma once

#include "maintenance/coherence.h"
#include <QDialog>

class QLabel;
class QPushButton;

/// "Weryfikacja spójności danych": checks the books of the current firm as soon as it shows, shows what disagrees, and
/// mends what the user wants mended. No table may be open.
class TfrmVerifyCoherence : public QDialog {
    Q_OBJECT

public:
    explicit TfrmVerifyCoherence(QWidget *parent = nullptr);
    /// `onlyErrors`: closes by itself when nothing is wrong.
    void Execute(bool onlyErrors = false);

    void reject() override; ///< while it works: asks for a break

private:
    struct Line {
        const CoherenceCheck &check;
        QLabel *result;
        QPushButton *show;
        QPushButton *mend;
        int errors = 0;
        bool declined = false; ///< the user didn't want them mended
    };

    void arrange();
    void setWorking(bool working);
    void checkAll(const QList<int> &before = {}); ///< `before`: the errors that a repair left
    void check(Line &line);
    void mend(Line &line);
    void repairAll();
    QList<int> counts() const;
    void showReport();

    QList<Line> m_lines;
    QPushButton *btnRepair;
    QPushButton *btnStart;
    QPushButton *btnBreak;
    QPushButton *btnClose;
    QPushButton *btnReport;
    QStringList m_report;
    bool m_onlyErrors = false;
    bool m_working = false;
    bool m_broken = false;
};
