#pragma once

#include "edecl/serialvat7.h"
#include <QTimer>
#include <QWidget>

/// Reads what lists over all firms of an office will ask of each, a little at a time while the user chooses in a modal
/// dialog, with which it ends.
class FilingsAhead : public QTimer {
public:
    FilingsAhead(const OfficeFirms &firms, QWidget &dialog);

private:
    void readOn();
    void readNext(qsizetype count);

    const QWidget &m_dialog;
    QStringList m_unread; ///< folders
};
