/*
 * Registers the factory for the alignment viewer under its document kind; the view is built from
 * the frame alone and the path is ignored.
 */
#include "viewers/frame_documents.h"

#include "app/controls/frame_parts.h"
#include "viewers/alignment_view.h"

void AddViewers(FrameParts& parts) {
    parts.documents[DocumentKind::AlignmentViewer] = [](IMainFrame& frame, const std::string&) {
        return std::make_unique<CAlignmentViewerView>(frame);
    };
}
