const MEBIBYTE = 1024 * 1024;

/** What a workbook may hold, when it is written and when it is read. */
export const xlsxLimits = {
  archiveBytes: 60 * MEBIBYTE,
  /** Of one part, unpacked. */
  entryBytes: 24 * MEBIBYTE,
  unpackedBytes: 96 * MEBIBYTE,
  entries: 256,
  nameBytes: 255,
  sheets: 32,
  /** On all sheets together when read, on each when written. */
  cells: 2_400_000,
  sharedTexts: 2_400_000,
  columns: 128,
  /** With the line of headers. */
  rows: 100_001,
  cellCharacters: 32_767,
} as const;
