#pragma once

#include "ui/windows/queryform.h"

/// The errors that one check of the books found: the rows of its SELECT. Modal, and gone once it is closed.
class TfrmVerCohErrors : public T_frmQueryForm {
    Q_OBJECT

public:
    TfrmVerCohErrors(const QString &check, const QString &sql, QWidget *parent);
};
