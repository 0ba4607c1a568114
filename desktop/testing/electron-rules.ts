/** Who breaks a rule of Electron's ends the program at once, so that no test passes. */
export function refuse(rule: string): never {
  console.error(new Error(`Electron refuses: ${rule}`).stack);
  process.exit(70);
}

/** What travels between processes is copied; what can't be copied doesn't travel. No text can be told from its copy. */
export function copied(what: string, values: readonly unknown[]): unknown[] {
  try {
    return values.map((value) => (typeof value === "string" ? value : structuredClone(value)));
  } catch (error) {
    return refuse(`${what}: ${error}`);
  }
}
