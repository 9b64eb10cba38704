#include "windows/sendto/queue_wizard.h"

#include "core/settings.h"
#include "core/strings.h"
#include "platform/secrets.h"
#include "platform/text.h"
#include "windows/controls/entry_dialogs.h"
#include "windows/sendto/queue_wizard_pages.h"

namespace {
constexpr int kTextEnterPassword = 555;
}

CQueueWizManager::CQueueWizManager(ApplicationServices& services, CQueueInfo* queue)
    : m_services(services), m_queue(queue) {
    if (m_queue) return;
    m_own = std::make_unique<CQueueInfo>();
    m_own->SetQueuePath(CSettingsManager().GetDefaultQPath());
    m_queue = m_own.get();
}

bool CQueueWizManager::RunWizard(QWidget* owner) { return CQueueWizardSheet(*this, owner).exec() == QDialog::Accepted; }

bool VerifyQueuePassword(const CQueueInfo& queue, QWidget* owner) {
    if (!queue.descriptor.usePassword) return true;
    const std::string caption = Format(LoadResString(kTextEnterPassword).c_str(), queue.GetQueuName().c_str());
    const auto fits = [&](const QString& entered) {
        return PasswordFits(queue.descriptor.password, entered.toStdString());
    };
    return CPasswordDlg(fits, QString::fromStdString(caption), true, owner).exec() == QDialog::Accepted;
}
