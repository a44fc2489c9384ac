#pragma once

#include "ui/controls/guarded.h"
#include <QDialog>
#include <QDialogButtonBox>
#include <QPushButton>

/// OK, which Enter presses, and "Anuluj" below a dialog that is no `PanelDialog`. OK accepts the dialog; in its place
/// `onOk` may do so, or throw to keep it open.
class OkCancel : public QDialogButtonBox {
public:
    explicit OkCancel(QDialog &dialog, std::function<void()> onOk = {}, const QString &okText = "&OK",
                      const QString &cancelText = "&Anuluj")
        : ok(addButton(okText, AcceptRole))
    {
        ok->setDefault(true);
        addButton(cancelText, RejectRole);
        if (!onOk)
            onOk = [&dialog] { dialog.accept(); };
        connect(this, &QDialogButtonBox::accepted, &dialog, [onOk = std::move(onOk)] { guarded(onOk); });
        connect(this, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    }

    QPushButton *const ok;
};
