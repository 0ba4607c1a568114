const archivePart = /(?:^|[\\/])(?:klangfach[ _-]+)?dubletten[ _-]*archiv(?:[\\/]|$)/i;

/** Whether a file lies in an archive of duplicates, whose files are never listed, counted or played. */
export function archived(relativePath: string): boolean {
  return archivePart.test(relativePath);
}
