/**
 * Works a value out once for each object and keeps it as long as the object lives. Records are never changed in place,
 * so what was derived from one stays true.
 */
export function derived<Source extends object, Value>(
  derive: (source: Source) => Value,
): (source: Source) => Value {
  const values = new WeakMap<Source, Value>();
  return (source) => {
    let value = values.get(source);
    if (value === undefined) {
      value = derive(source);
      values.set(source, value);
    }
    return value;
  };
}
