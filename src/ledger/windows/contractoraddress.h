#pragma once

#include <QList>
#include <QWidget>

class DataSource;
class QPlainTextEdit;
class QToolButton;

/// Name and address of an entry's contractor, as they were when the document was issued. Where they changed since, or
/// before, buttons choose the ones that the document has.
class ContractorAddress : public QWidget {
public:
    explicit ContractorAddress(DataSource &entry);

    void follow(); ///< shows those of the entry as it is now
    void setReadOnly(bool readOnly);

protected:
    bool event(QEvent *event) override;

private:
    struct Version {
        int id;
        QString validity, text;
    };
    void choose(int version); ///< by its place
    int shownVersion() const; ///< the latest where the entry names none; -1 without any

    DataSource &m_entry;
    QPlainTextEdit *m_text;
    QWidget *m_buttons;
    QToolButton *m_before, *m_after, *m_present;
    QList<Version> m_versions; ///< oldest first
    QString m_firm; ///< its folder
    std::pair<int, int> m_shown{-1, -1}; ///< the contractor and the version that the entry names
};
