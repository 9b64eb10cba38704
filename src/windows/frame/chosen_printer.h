#pragma once

#include <QPageLayout>
#include <QPrinter>
#include <functional>

/// The printer and the paper that the next print begins with. Everything else that is chosen for a print belongs to
/// that one alone: pages, copies, sides, the name of a file.
class ChosenPrinter {
public:
    /// Lends a printer for one print, or to choose another paper for the next ones.
    void Use(const std::function<void(QPrinter&)>& print);

private:
    QString m_name;
    QPrinter::OutputFormat m_format = QPrinter::NativeFormat;  // a file is chosen like a printer
    QPageLayout m_paper;
};
