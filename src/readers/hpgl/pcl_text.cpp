#include "readers/hpgl/pcl_section.h"
void PclParseFont(PclSection&) {}
void PclDrawText(PclSection&) {}
