/*
 * Plays the person in front of a Windows program: waits for each of the named buttons until it can be pressed, and
 * presses it. The name can also be one of a list, which is then chosen, or a text, which is only read. Under Wine that
 * needs no display.
 */
#include <windows.h>

#define LONGEST_WAIT_MS (20 * 60 * 1000)
#define PAUSE_MS 200

static const WCHAR *wanted;
static HWND found;

static BOOL CALLBACK look(HWND window, LPARAM unused) {
  WCHAR kind[16], text[256], *end = text;
  (void)unused;
  if (!IsWindowVisible(window) || !IsWindowEnabled(window)) return TRUE;
  if (GetClassNameW(window, kind, 16) && lstrcmpiW(kind, L"ComboBox") == 0 &&
      SendMessageW(window, CB_SELECTSTRING, -1, (LPARAM)wanted) != CB_ERR)
    found = window;
  GetWindowTextW(window, text, 256);
  /* "&" stands before the letter that is a button's key. */
  for (const WCHAR *next = text; *next; next++)
    if (*next != '&') *end++ = *next;
  *end = 0;
  if (lstrcmpW(text, wanted) == 0) found = window;
  return found == NULL;
}

static BOOL CALLBACK lookIn(HWND window, LPARAM unused) {
  EnumChildWindows(window, look, unused);
  return found == NULL;
}

int wmain(int count, WCHAR **names) {
  for (int index = 1; index < count; index++) {
    wanted = names[index];
    found = NULL;
    for (int waited = 0; found == NULL; waited += PAUSE_MS) {
      if (waited > LONGEST_WAIT_MS) return index;
      Sleep(PAUSE_MS);
      EnumWindows(lookIn, 0);
    }
    PostMessageW(found, BM_CLICK, 0, 0);
  }
  return 0;
}
