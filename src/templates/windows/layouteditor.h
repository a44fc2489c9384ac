#pragma once

#include "templates/mkl.h"
#include <QDialog>

class QCheckBox;
class QLineEdit;
class QPlainTextEdit;

/// One layout of a document: its settings, and its text beside the list of tags. Check and preview take what is typed;
/// only "Zapisz" stores it, in `file`.
class LayoutEditor : public QDialog {
public:
    LayoutEditor(TMKL &document, QString file, Layout layout, QWidget *parent);

    void reject() override; ///< asks before changes are lost

private:
    QLayout *makeSettings();
    QWidget *makeText();
    QLayout *makeButtons();

    Layout typed() const;
    void insert(const QString &begin, const QString &end);
    void insertPicture();
    void setUpPage();
    QString fault(); ///< the first one, which it marks in the text; "" for none
    void check();
    void preview();
    void save();

    TMKL &m_document;
    const QString m_file;
    const Layout m_before;
    PageSettings m_page;

    QLineEdit *m_description;
    QCheckBox *m_inPrintMenu;
    QCheckBox *m_header;
    QCheckBox *m_footer;
    QPlainTextEdit *m_text;
};
