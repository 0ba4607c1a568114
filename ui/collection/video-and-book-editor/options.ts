/** The options of a choice from their German names. */
export function translateOptions<Value extends string>(
  names: Readonly<Record<Value, string>>,
  tr: (german: string) => string,
): (readonly [Value, string])[] {
  return (Object.keys(names) as Value[]).map((value) => [value, tr(names[value])]);
}
