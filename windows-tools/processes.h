/* Looks through the list of running processes, of which it ends none. */
#include <windows.h>
#include <tlhelp32.h>
#include <wchar.h>

enum { NOT_RUNNING = 0, RUNNING = 10, UNKNOWN = 20 };

/* Asks `look` about each process of a program with this name, until one is RUNNING. */
static int look_for(const wchar_t *name, int (*look)(DWORD id)) {
  HANDLE processes = CreateToolhelp32Snapshot(TH32CS_SNAPPROCESS, 0);
  if (processes == INVALID_HANDLE_VALUE) return UNKNOWN;
  PROCESSENTRY32W entry = {.dwSize = sizeof entry};
  int answer = UNKNOWN;
  if (Process32FirstW(processes, &entry)) {
    answer = NOT_RUNNING;
    do {
      if (_wcsicmp(entry.szExeFile, name) != 0) continue;
      int found = look(entry.th32ProcessID);
      if (found != NOT_RUNNING) answer = found;
    } while (answer != RUNNING && Process32NextW(processes, &entry));
  }
  CloseHandle(processes);
  return answer;
}

static DWORD wanted;

static int is_wanted(DWORD id) { return id == wanted ? RUNNING : NOT_RUNNING; }

/* Whether a program of this name has this number. */
static int look_for_process(const wchar_t *name, DWORD id) {
  wanted = id;
  return look_for(name, is_wanted);
}
