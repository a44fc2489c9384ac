#pragma once

#include "ui/files/dbftable.h"
#include <QDialog>

class DataGrid;
class TDBXNavigator;
struct CellPaint;

/// "PLIK: …": the records of a dBase file in a grid. They can be mended here, after a question for each.
class TDbfPreviewF : public QDialog {
    Q_OBJECT

public:
    static void ShowFile(const QString &file, CodePage page, QWidget *parent); ///< throws when it can't be read
    ~TDbfPreviewF() override;
    void reject() override; ///< finishes the row being typed

private:
    TDbfPreviewF(const QString &file, CodePage page, QWidget *parent);
    void paint(CellPaint &cell) const;
    bool gridKey(const QKeyEvent &key);

    DbfTable m_table;
    DataSource m_source{&m_table};
    TDBXNavigator *m_navigator;
    DataGrid *m_grid;
};
