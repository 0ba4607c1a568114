/*
 * Tells the installer whether the program of a folder still runs, whose number a process has, and the user that an
 * update was stopped.
 */
#define _WIN32_WINNT 0x0600
#include "processes.h"
#include <stdio.h>

enum { LONGEST_PATH = 32768, LONGEST_TITLE = 128 };

static wchar_t target[LONGEST_PATH];
static wchar_t image[LONGEST_PATH];
static wchar_t title[LONGEST_TITLE];

static int look_at_process(DWORD id) {
  HANDLE process = OpenProcess(PROCESS_QUERY_LIMITED_INFORMATION, FALSE, id);
  /* It ended since the list was made. */
  if (process == NULL) return GetLastError() == ERROR_INVALID_PARAMETER ? NOT_RUNNING : UNKNOWN;
  DWORD length = LONGEST_PATH;
  int answer = UNKNOWN;
  if (QueryFullProcessImageNameW(process, 0, image, &length)) {
    answer = CompareStringOrdinal(image, -1, target, -1, TRUE) == CSTR_EQUAL ? RUNNING : NOT_RUNNING;
  }
  CloseHandle(process);
  return answer;
}

int wmain(int count, wchar_t **words) {
  if (count == 3 && wcscmp(words[1], L"--error") == 0) {
    /* The installer speaks the user's language. */
    DWORD length = GetEnvironmentVariableW(L"DIZ_NOTICE_TITLE3000", title, LONGEST_TITLE);
    BOOL is_known = length > 0 && length < LONGEST_TITLE;
    MessageBoxW(NULL, words[2], is_known ? title : L"DIZ - Aktualisierung angehalten",
                MB_OK | MB_ICONERROR | MB_SETFOREGROUND);
    return 0;
  }
  if (count == 4 && wcscmp(words[1], L"--process") == 0) {
    return look_for_process(words[2], wcstoul(words[3], NULL, 10));
  }
  if (count != 2) return UNKNOWN;
  DWORD length = GetFullPathNameW(words[1], LONGEST_PATH, target, NULL);
  BOOL is_path = length > 0 && length < LONGEST_PATH;
  int answer = is_path ? look_for(L"Klangfach.exe", look_at_process) : UNKNOWN;
  if (answer == UNKNOWN) {
    fputs("Der Status laufender Klangfach-Prozesse ist nicht sicher bestimmbar.\n", stderr);
  }
  return answer;
}
