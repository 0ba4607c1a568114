/** The person's language as a language tag ("de-AT"), read from the environment as other programs do. */
export function systemLocale(environment: NodeJS.ProcessEnv = process.env): string {
  const locale = environment.LC_ALL || environment.LC_MESSAGES || environment.LANG || "C";
  if (/^(C|POSIX)(\.|$)/.test(locale)) return "en-US";
  for (const name of [...(environment.LANGUAGE ?? "").split(":"), locale]) {
    const tag = name.replace(/[.@].*$/, "").replaceAll("_", "-");
    try {
      const [canonical] = Intl.getCanonicalLocales(tag);
      if (canonical) return canonical;
    } catch {
      // Not a language: the next name decides.
    }
  }
  return "en-US";
}
