#pragma once

#include "ui/windows/tlprform.h"

class ChoiceBox;
class QzDBComboBox;

/// Names, numbers and layouts of documents, of every kind that a module announced (data/documentkinds.h).
class TfrmDocument : public TLPRForm {
public:
    explicit TfrmDocument(QWidget *parent = nullptr);

protected:
    void FollowRow() override;

private:
    QWidget *seriesBlock(const QString &suffix);

    ChoiceBox *m_kind;
    QWidget *m_money;
    struct SeriesBlock {
        QGroupBox *block;
        QzDBComboBox *layout;
    };
    QHash<QString, SeriesBlock> m_series; ///< by suffix
};
