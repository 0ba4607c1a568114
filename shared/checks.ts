/** Small checks of values that come from outside. Absent means missing; null is a value of its own. */

export function isText(value: unknown, longest: number): value is string {
  return typeof value === "string" && value.length <= longest;
}

export function isOptionalText(value: unknown, longest: number): value is string | undefined {
  return value === undefined || isText(value, longest);
}

export function isWholeNumber(
  value: unknown,
  least: number,
  most: number = Number.MAX_SAFE_INTEGER,
): value is number {
  return Number.isSafeInteger(value) && isNumberWithin(value, least, most);
}

/** A count from outside that leaves room for all who will ever raise it. Another one begins anew. */
export function canBeRaised(value: unknown): value is number {
  return isWholeNumber(value, 0, 2 ** 52);
}

export function isNumberWithin(value: unknown, least: number, most: number): value is number {
  return typeof value === "number" && value >= least && value <= most;
}

export function isSha256Hex(value: unknown): value is string {
  return typeof value === "string" && /^[0-9a-f]{64}$/.test(value);
}

/** Takes capitals too, as other programs and older stored data write them. */
export function isSha256InAnyCase(value: unknown): value is string {
  return typeof value === "string" && /^[0-9a-f]{64}$/i.test(value);
}
