#pragma once

#include "core/progress.h"
#include <QElapsedTimer>
#include <array>
#include <memory>

class TProgress;

/// Shows long work of the running program: a dialog for the first level and one below it for the second. While one is
/// shown nothing else can be clicked or typed into. In force for its lifetime.
class ProgressDialogs : public ProgressView {
public:
    ProgressDialogs();
    ~ProgressDialogs() override;

    void begin(int level, bool dialog, const QString &caption, const QString &message, bool mayBreak) override;
    void message(int level, const QString &text) override;
    void position(int level, int percent, int remaining, int elapsed) override;
    void breathe() override;
    bool breakRequested(int level) const override;
    void end(int level) override;

private:
    std::array<std::unique_ptr<TProgress>, 2> m_dialogs;
    QElapsedTimer m_lastBreath;
};
