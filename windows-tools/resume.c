/*
 * Stands in for Klangfach.exe while an update exchanges the desktop shell, whose files only work together. When the
 * update breaks off, whoever opens the program opens this: it puts the old shell back and opens that, which undoes the
 * rest. In the program's place it could not be replaced itself, so a copy in the update's own folder does the work.
 *
 * Beside that copy lies `shell.txt`: the installer's process and program, the old files with their digests, an empty
 * line, and what to say when they are gone.
 */
#define _WIN32_WINNT 0x0600
#include "processes.h"
#include <bcrypt.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

enum { LONGEST_PATH = 32768, MOST_TEXT = 65536, DIGEST_BYTES = 32, DIGEST_LENGTH = 64 };
enum { LOOK_MS = 100, PATIENCE_MS = 30000, INSTALLER_MS = 600000 };

/* Without it Windows takes no path of more than 260 characters. */
#define PREFIX L"\\\\?\\"
enum { PREFIX_LENGTH = 4 };

#define TRANSACTION "DIZ-Transaktion-"
enum { NAME_LENGTH = 52 };

static wchar_t program[LONGEST_PATH], folder[LONGEST_PATH], base[LONGEST_PATH], copy[LONGEST_PATH];
static wchar_t from[LONGEST_PATH], to[LONGEST_PATH];
static const wchar_t *notice = L"Bitte das Setup von Klangfach noch einmal ausf\u00fchren.\n\n"
                               L"Please run the set-up of Klangfach again.";

static int give_up(void) {
  MessageBoxW(NULL, notice, L"Klangfach", MB_OK | MB_ICONERROR | MB_SETFOREGROUND);
  return 1;
}

/* What is too long for a path names no file. */
static void set_path(wchar_t *path, const wchar_t *parent, const wchar_t *name) {
  if (swprintf(path, LONGEST_PATH, L"%ls\\%ls", parent, name) < 0) *path = 0;
}

/* Cuts the last name off a path, and answers it. */
static const wchar_t *cut_name(wchar_t *path) {
  wchar_t *end = wcsrchr(path, L'\\');
  if (end == NULL) return L"";
  *end = 0;
  return end + 1;
}

static HANDLE open_file(const wchar_t *path) {
  DWORD share = FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE;
  return CreateFileW(path, GENERIC_READ, share, NULL, OPEN_EXISTING, 0, NULL);
}

static DWORD read_file(const wchar_t *path, void *content, DWORD most) {
  DWORD length = 0;
  HANDLE file = open_file(path);
  if (file == INVALID_HANDLE_VALUE) return 0;
  if (!ReadFile(file, content, most, &length, NULL)) length = 0;
  CloseHandle(file);
  return length;
}

/* The digest of a file as text; an empty one where it can't be read. */
static void digest_of(const wchar_t *path, wchar_t *text) {
  static BYTE part[1 << 20];
  BYTE sum[DIGEST_BYTES] = {0};
  BCRYPT_ALG_HANDLE algorithm = NULL;
  BCRYPT_HASH_HANDLE hash = NULL;
  *text = 0;
  HANDLE file = open_file(path);
  if (file == INVALID_HANDLE_VALUE) return;
  BCryptOpenAlgorithmProvider(&algorithm, BCRYPT_SHA256_ALGORITHM, NULL, 0);
  BCryptCreateHash(algorithm, &hash, NULL, 0, NULL, 0, 0);
  for (DWORD length; ReadFile(file, part, sizeof part, &length, NULL) && length > 0;) {
    BCryptHashData(hash, part, length, 0);
  }
  BCryptFinishHash(hash, sum, DIGEST_BYTES, 0);
  BCryptDestroyHash(hash);
  BCryptCloseAlgorithmProvider(algorithm, 0);
  CloseHandle(file);
  for (int i = 0; i < DIGEST_BYTES; i++) swprintf(text + 2 * i, 3, L"%02x", sum[i]);
}

static BOOL holds(const wchar_t *path, const wchar_t *digest) {
  wchar_t found[DIGEST_LENGTH + 1];
  digest_of(path, found);
  return *found && wcscmp(found, digest) == 0;
}

/* Sets `base` to the folder of the update that broke off. */
static BOOL find_transaction(void) {
  static char pointer[4097];
  wchar_t name[NAME_LENGTH + 1] = {0};
  set_path(from, folder, L"Updatesicherung\\DIZ-PENDING-PROGRAM-3000.json");
  pointer[read_file(from, pointer, sizeof pointer - 1)] = 0;
  const char *start = strstr(pointer, TRANSACTION);
  if (start == NULL) return FALSE;
  if (strlen(TRANSACTION) + strspn(start + strlen(TRANSACTION), "0123456789abcdef-") != NAME_LENGTH) return FALSE;
  for (int i = 0; i < NAME_LENGTH; i++) name[i] = (wchar_t)start[i];
  set_path(from, folder, L"Updatesicherung");
  set_path(base, from, name);
  return TRUE;
}

static int run(const wchar_t *path) {
  static wchar_t command[LONGEST_PATH];
  STARTUPINFOW start = {.cb = sizeof start};
  PROCESS_INFORMATION process;
  /* Few programs expect the prefix in their own path. */
  if (wcslen(path) < MAX_PATH && path[PREFIX_LENGTH + 1] == L':') path += PREFIX_LENGTH;
  BOOL is_started = swprintf(command, LONGEST_PATH, L"\"%ls\"", path) > 0 &&
                    CreateProcessW(path, command, NULL, NULL, FALSE, 0, NULL, NULL, &start, &process);
  if (!is_started) return give_up();
  CloseHandle(process.hThread);
  CloseHandle(process.hProcess);
  return 0;
}

/*
 * Leaves the old file where it is, for the program may have more to mend with it; only a full disk has no room for a
 * copy. Whoever started this program may need a moment to end, and virus scanners look at each new file.
 */
static BOOL put_in_place(void) {
  for (int waited = 0; waited < PATIENCE_MS; waited += LOOK_MS) {
    SetFileAttributesW(copy, FILE_ATTRIBUTE_NORMAL);
    SetFileAttributesW(to, FILE_ATTRIBUTE_NORMAL);
    BOOL is_copied = CopyFileExW(from, copy, NULL, NULL, NULL, COPY_FILE_NO_BUFFERING);
    if ((is_copied || GetLastError() == ERROR_DISK_FULL) &&
        MoveFileExW(is_copied ? copy : from, to, MOVEFILE_REPLACE_EXISTING | MOVEFILE_WRITE_THROUGH)) {
      return TRUE;
    }
    Sleep(LOOK_MS);
  }
  return FALSE;
}

static wchar_t *next_line(wchar_t **rest) {
  wchar_t *line = *rest, *end = wcschr(line, L'\n');
  *rest = end ? end + 1 : line + wcslen(line);
  if (end) *end = 0;
  return line;
}

/* Proves the old files, or puts them back: the program itself last, for until then this one has to be opened again. */
static BOOL go_through(const wchar_t *files, BOOL changes) {
  static wchar_t lines[MOST_TEXT + 1], before[LONGEST_PATH];
  wcscpy(lines, files);
  set_path(before, base, L"before");
  for (wchar_t *rest = lines; *rest;) {
    wchar_t *digest = next_line(&rest), *path = wcschr(digest, L' ');
    if (path == NULL || wcschr(path, L':') || wcsstr(path, L"..")) return FALSE;
    *path++ = 0;
    set_path(from, before, path);
    set_path(to, folder, path);
    if (!holds(to, digest) && !(changes ? put_in_place() : holds(from, digest))) return FALSE;
  }
  return TRUE;
}

/* Reads the list of the update that broke off, and answers the files in it; nothing while its installer works. */
static wchar_t *read_list(void) {
  static wchar_t text[MOST_TEXT + 1];
  set_path(from, base, L"shell.txt");
  text[read_file(from, text, MOST_TEXT * sizeof *text) / sizeof *text] = 0;
  wchar_t *rest = text;
  DWORD id = wcstoul(next_line(&rest), NULL, 10);
  return look_for_process(next_line(&rest), id) == RUNNING ? NULL : rest;
}

static int put_back(void) {
  wchar_t *files = NULL, own[DIGEST_LENGTH + 1];
  BOOL is_pending;
  digest_of(program, own);
  for (int waited = 0; (is_pending = find_transaction()) && !(files = read_list()); waited += LOOK_MS) {
    if (waited >= INSTALLER_MS) return give_up();
    Sleep(LOOK_MS);
  }
  if (is_pending) {
    wchar_t *end = wcsstr(files, L"\n\n");
    if (end == NULL) return give_up();
    end[1] = 0;
    notice = end + 2;
    set_path(copy, base, L"stand-in.exe");
    if (!go_through(files, FALSE)) return give_up();
    wcscpy(from, program);
    set_path(to, folder, L"Klangfach.exe");
    if (!holds(to, own) && !put_in_place()) return give_up();
    if (!go_through(files, TRUE)) return give_up();
  }
  /* As the program itself this one would only begin again. */
  set_path(to, folder, L"Klangfach.exe");
  return holds(to, own) ? give_up() : run(to);
}

int WINAPI wWinMain(HINSTANCE instance, HINSTANCE none, PWSTR words, int show) {
  (void)instance, (void)none, (void)words, (void)show;
  wchar_t own[DIGEST_LENGTH + 1];
  GetModuleFileNameW(NULL, from, LONGEST_PATH);
  swprintf(program, LONGEST_PATH, L"%ls%ls", from[1] == L':' ? PREFIX : L"", from);
  wcscpy(folder, program);
  const wchar_t *name = cut_name(folder);
  if (_wcsicmp(name, L"resume.exe") == 0) {
    const wchar_t *transaction = cut_name(folder);
    /* Another one is at it already, and opens the program. */
    if (CreateMutexW(NULL, FALSE, transaction) && GetLastError() == ERROR_ALREADY_EXISTS) return 0;
    cut_name(folder);
    return put_back();
  }
  /* Whoever finds it among the program's files and opens it has nothing to mend. */
  if (_wcsicmp(name, L"Klangfach.exe") != 0) return 0;
  if (!find_transaction()) return give_up();
  digest_of(program, own);
  set_path(copy, base, L"resume.exe");
  if (!holds(copy, own) && !CopyFileW(program, copy, FALSE)) return give_up();
  return run(copy);
}
