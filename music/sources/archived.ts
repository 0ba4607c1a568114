/** Found much faster than the whole, and hardly any path has it. */
const archiveName = /dubletten[ _-]*archiv/i;
const archivePart = /(?:^|[\\/])(?:klangfach[ _-]+)?dubletten[ _-]*archiv(?:[\\/]|$)/i;

/** Whether a file lies in an archive of duplicates, whose files are never listed, counted or played. */
export function archived(relativePath: string): boolean {
  return archiveName.test(relativePath) && archivePart.test(relativePath);
}
