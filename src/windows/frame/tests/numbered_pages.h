/*
 * A document without a window that can only be printed. The place of its square tells which page
 * was drawn, and two public fields let a test make the preparation or a page fail.
 */
#pragma once

#include "platform/gdi/device_context.h"
#include "windows/controls/documents.h"

/// Each page has a black square of an inch at the place of its number.
class NumberedPages : public IDocumentView {
public:
    explicit NumberedPages(int count) : m_count(count) {}
    QWidget* Widget() override { return nullptr; }
    WindowHandle Messages() const override { return {}; }
    std::string Path() const override { return {}; }
    bool OnCommand(int) override { return false; }
    std::optional<CommandState> GetCommandState(int) const override { return std::nullopt; }
    void OnActivateView(bool) override {}
    bool SaveModified() override { return true; }
    int GetPrintPageCount() const override { return m_count; }
    bool OnPreparePrinting(bool) override { return isReady; }
    Status OnPrint(DeviceContext& context, int page) override {
        // With damaged at 3, pages 1 and 2 are drawn and page 3 fails before it paints anything.
        // Zero means that no page fails.
        if (damaged > 0 && page >= damaged) return Error{"A-101.plt is damaged."};
        const int inch = context.GetDeviceCaps().logPixelsX;
        // At 600 dots per inch, page 2 is black from 1200 to 1800 across and from 600 to 1200
        // down.
        context.FillSolidRect({page * inch, inch, (page + 1) * inch, 2 * inch}, Rgb(0, 0, 0));
        return {};
    }
    int damaged = 0;  // this page and those behind it
    bool isReady = true;

private:
    const int m_count;
};
