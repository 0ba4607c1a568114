/*
 * Stands in for Klangfach.exe while an update exchanges the desktop shell, whose files only work together. When the
 * update breaks off, whoever opens the program opens this: it puts the old shell back and opens that, which undoes the
 * rest. Beside it lies `shell.txt`: the installer's process and program, the old files with their lengths, an empty
 * line, and what to say when they are gone.
 */
#define _WIN32_WINNT 0x0600
#include <windows.h>
#include <stdio.h>
#include <stdlib.h>
#include <wchar.h>

enum { LONGEST_PATH = 32768, MOST_TEXT = 65536, TRANSACTION_LENGTH = 52 };
enum { LOOK_MS = 100, PATIENCE_MS = 30000, INSTALLER_MS = 600000 };

static wchar_t own[LONGEST_PATH], folder[LONGEST_PATH], from[LONGEST_PATH], to[LONGEST_PATH];
static wchar_t text[MOST_TEXT + 1];
static const wchar_t *notice = L"Bitte das Setup von Klangfach noch einmal ausf\u00fchren.\n\n"
                               L"Please run the set-up of Klangfach again.";

static int give_up(void) {
  MessageBoxW(NULL, notice, L"Klangfach", MB_OK | MB_ICONERROR | MB_SETFOREGROUND);
  return 1;
}

static DWORD read_file(const wchar_t *path, void *content, DWORD most) {
  DWORD length = 0;
  HANDLE file = CreateFileW(path, GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE, NULL,
                            OPEN_EXISTING, 0, NULL);
  if (file == INVALID_HANDLE_VALUE) return 0;
  if (!ReadFile(file, content, most, &length, NULL)) length = 0;
  CloseHandle(file);
  return length;
}

/* The folder of the update that broke off; an empty text when there is none. */
static const wchar_t *find_transaction(void) {
  static char pointer[4097];
  static wchar_t name[TRANSACTION_LENGTH + 1];
  swprintf(from, LONGEST_PATH, L"%ls\\Updatesicherung\\DIZ-PENDING-PROGRAM-3000.json", folder);
  pointer[read_file(from, pointer, sizeof pointer - 1)] = 0;
  const char *start = strstr(pointer, "DIZ-Transaktion-");
  BOOL is_whole = start != NULL && strlen(start) >= TRANSACTION_LENGTH;
  for (int i = 0; i < TRANSACTION_LENGTH; i++) name[i] = is_whole ? (wchar_t)start[i] : 0;
  return name;
}

static int run(const wchar_t *program, const wchar_t *word) {
  static wchar_t command[2 * LONGEST_PATH];
  STARTUPINFOW start = {.cb = sizeof start};
  PROCESS_INFORMATION process;
  swprintf(command, 2 * LONGEST_PATH, *word ? L"\"%ls\" \"%ls\"" : L"\"%ls\"", program, word);
  if (!CreateProcessW(program, command, NULL, NULL, FALSE, 0, NULL, folder, &start, &process)) return give_up();
  CloseHandle(process.hThread);
  CloseHandle(process.hProcess);
  return 0;
}

/* A process that only has the installer's number by now is none. */
static void wait_for_installer(DWORD id, const wchar_t *program) {
  HANDLE process = OpenProcess(PROCESS_QUERY_LIMITED_INFORMATION | SYNCHRONIZE, FALSE, id);
  if (process == NULL) return;
  DWORD length = LONGEST_PATH;
  if (QueryFullProcessImageNameW(process, 0, from, &length) && _wcsicmp(from, program) == 0) {
    WaitForSingleObject(process, INSTALLER_MS);
  }
  CloseHandle(process);
}

/* The program that started this one may need a moment to end, and virus scanners look at each new file. */
static BOOL move(void) {
  for (int waited = 0; waited < PATIENCE_MS; waited += LOOK_MS) {
    SetFileAttributesW(to, FILE_ATTRIBUTE_NORMAL);
    if (MoveFileExW(from, to, MOVEFILE_REPLACE_EXISTING | MOVEFILE_WRITE_THROUGH)) return TRUE;
    Sleep(LOOK_MS);
  }
  return FALSE;
}

static long long length_of(const wchar_t *path) {
  WIN32_FILE_ATTRIBUTE_DATA data;
  if (!GetFileAttributesExW(path, GetFileExInfoStandard, &data)) return -1;
  return (long long)data.nFileSizeHigh << 32 | data.nFileSizeLow;
}

static wchar_t *next_line(wchar_t **rest) {
  wchar_t *line = *rest, *end = wcschr(line, L'\n');
  *rest = end ? end + 1 : line + wcslen(line);
  if (end) *end = 0;
  return line;
}

/* Sets `from` and `to` for a line of the list, and answers the old file's length. */
static long long read_line(wchar_t **rest) {
  wchar_t *path;
  long long length = wcstoll(next_line(rest), &path, 10);
  swprintf(from, LONGEST_PATH, L"%ls\\before\\%ls", own, path + 1);
  swprintf(to, LONGEST_PATH, L"%ls\\%ls", folder, path + 1);
  return length;
}

/* Answers whether there is anything to put back, and gives up when a file is gone. */
static BOOL prove(const wchar_t *files, BOOL *is_whole) {
  static wchar_t copy[MOST_TEXT + 1];
  wcscpy(copy, files);
  BOOL is_left = FALSE;
  *is_whole = TRUE;
  for (wchar_t *rest = copy; *rest;) {
    long long length = read_line(&rest);
    /* What was put back before another interruption is no longer here. */
    if (length_of(from) == length) is_left = TRUE;
    else if (length_of(to) != length) *is_whole = FALSE;
  }
  return is_left;
}

/* Whatever happens from here on, this program is opened again, until the old one takes its place as the last file. */
static BOOL stand_in(void) {
  swprintf(from, LONGEST_PATH, L"%ls\\before\\Klangfach.exe", own);
  if (GetFileAttributesW(from) == INVALID_FILE_ATTRIBUTES) return TRUE;
  swprintf(from, LONGEST_PATH, L"%ls\\resume.exe", own);
  swprintf(to, LONGEST_PATH, L"%ls\\Klangfach.exe", folder);
  if (length_of(from) == length_of(to)) return TRUE;
  swprintf(to, LONGEST_PATH, L"%ls\\stand-in.exe", own);
  if (!CopyFileW(from, to, FALSE)) return FALSE;
  wcscpy(from, to);
  swprintf(to, LONGEST_PATH, L"%ls\\Klangfach.exe", folder);
  return move();
}

static int put_back(const wchar_t *transaction) {
  swprintf(from, LONGEST_PATH, L"%ls\\shell.txt", own);
  text[read_file(from, text, MOST_TEXT * sizeof *text) / sizeof *text] = 0;
  wchar_t *files = text;
  DWORD installer = wcstoul(next_line(&files), NULL, 10);
  wait_for_installer(installer, next_line(&files));
  wchar_t *end = wcsstr(files, L"\n\n");
  if (end != NULL) {
    end[1] = 0;
    notice = end + 2;
  }

  BOOL is_whole;
  if (_wcsicmp(find_transaction(), transaction) == 0 && prove(files, &is_whole)) {
    if (!is_whole || !stand_in()) return give_up();
    while (*files) {
      read_line(&files);
      if (GetFileAttributesW(from) != INVALID_FILE_ATTRIBUTES && !move()) return give_up();
    }
  }
  /* Without a list nothing was put back, and the stand-in would only call this one again. */
  swprintf(from, LONGEST_PATH, L"%ls\\resume.exe", own);
  swprintf(to, LONGEST_PATH, L"%ls\\Klangfach.exe", folder);
  return length_of(from) == length_of(to) ? give_up() : run(to, L"");
}

int WINAPI wWinMain(HINSTANCE instance, HINSTANCE none, PWSTR words, int show) {
  (void)instance, (void)none, (void)words, (void)show;
  GetModuleFileNameW(NULL, own, LONGEST_PATH);
  wchar_t *name = wcsrchr(own, L'\\');
  *name++ = 0;
  if (_wcsicmp(name, L"resume.exe") == 0 && __argc == 2) {
    wcscpy(folder, __wargv[1]);
    const wchar_t *transaction = wcsrchr(own, L'\\') + 1;
    /* Another one is at it already, and opens the program. */
    if (CreateMutexW(NULL, FALSE, transaction) && GetLastError() == ERROR_ALREADY_EXISTS) return 0;
    return put_back(transaction);
  }
  /* In the place of the program it can't be replaced, so a copy does the work. */
  wcscpy(folder, own);
  const wchar_t *transaction = find_transaction();
  if (!*transaction) return give_up();
  swprintf(to, LONGEST_PATH, L"%ls\\Updatesicherung\\%ls\\resume.exe", folder, transaction);
  return run(to, folder);
}
