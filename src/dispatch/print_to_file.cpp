#include "dispatch/print_to_file.h"

Status PrintToFile(CDispatchInfo&) { return Error{"Printing to a file is not available."}; }
