/* A tracking plug-in that writes down every call, one line each, in the file "calls" of its folder. Over the job "wait" it
   works until that file is gone. */
#include <stdint.h>
#include <stdio.h>
#include <string.h>
#include <unistd.h>

static char g_path[4096];

static void Note(const char* hook, const char* text, int32_t length) {
    FILE* file = fopen(g_path, "a");
    if (!file) return;
    fprintf(file, "%s %d %s\n", hook, (int)strlen(text) == length, text);
    fclose(file);
}

#ifndef INCOMPLETE
void DV_OnStartApplication(char* name, int32_t nameLength, char* version, int32_t versionLength, char* folder,
                           int32_t folderLength) {
    snprintf(g_path, sizeof g_path, "%.*s/calls", (int)folderLength, folder);
    Note("start", name, nameLength);
    Note("version", version, versionLength);
}
#endif
void DV_OnPrintJob(char* text, int32_t length) {
    Note("print", text, length);
    while (strcmp(text, "wait") == 0 && access(g_path, F_OK) == 0) usleep(1000);
    memset(text, '?', (size_t)length); /* it may: the text is a copy */
}
void DV_OnCloseApplication(void) { Note("close", "", 0); }
int32_t DV_OnChangeOptions(void* parent) {
    Note("options", parent ? "window" : "", parent ? 6 : 0);
    return 1;
}
