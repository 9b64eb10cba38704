#pragma once

#include <string>

class QWidget;
struct ApplicationServices;

enum class JobAnswer { Cancelled, Saved, Held, Submit };

/// The file of a job while the operator looks at its details: another job may take its place.
class ShownFile {
public:
    /// Before the details are read.
    explicit ShownFile(std::string path);
    /// False when somebody changed or replaced it since, of which the operator is told. What the queue writes into it
    /// doesn't count, and whether it can be read is the business of who needs it.
    bool IsSame() const;

private:
    const std::string m_path, m_content;
};

// The windows in which the operator looks through one job and decides.
JobAnswer ShowJobDetails(const std::string& path, QWidget* owner);
JobAnswer ShowWorkOrderDetails(ApplicationServices& services, const std::string& path, QWidget* owner);
