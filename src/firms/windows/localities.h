#pragma once

#include "ui/windows/tlform.h"

class QLabel;

/// A dictionary that users only read. While it is empty, it says where its rows come from.
class PrefilledList : public TLForm {
    Q_OBJECT

protected:
    PrefilledList(QzTable &table, const QString &whenEmpty, QWidget *parent);
    void followRow() override;

private:
    QLabel *m_whenEmpty;
};

class TfrmMSC : public PrefilledList {
    Q_OBJECT

public:
    explicit TfrmMSC(QWidget *parent = nullptr);

    QString startAt; ///< the list opens on the first locality that begins with this

protected:
    void FormShow() override;
};

class TfrmKodyPoczt : public PrefilledList {
    Q_OBJECT

public:
    explicit TfrmKodyPoczt(QWidget *parent = nullptr);
};

/// Lets the user fill an address from the dictionary of localities: by "..." behind its locality, and by Ctrl+Enter
/// there, in commune, district and voivodeship. `entry` holds the controls of these fields. Disabling the answered
/// action takes all of that away.
QAction *addLocalityChooser(QWidget &entry, QzTable &table, const QString &prefix = {});
