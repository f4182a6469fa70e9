#include "installer/ui/page_control.h"

#include "installer/ui/main_frame.h"

PageControl createPageControl(MainFrame& frame, const DialogControlRecord& record, int& nextId)
{
    PageControl control;
    control.id = nextId++;
    control.type = record.type;
    control.name = record.name;
    control.condition = record.condition;
    placePageControl(frame, record, control);
    return control;
}

void placePageControl(MainFrame&, const DialogControlRecord&, PageControl&) {}
