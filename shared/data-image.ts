/** Whether a value is a picture of one of the given types, written as a base64 data address. */
export function isDataImage(value: unknown, types: readonly string[], longest: number): value is string {
  if (typeof value !== "string" || value.length > longest) return false;
  const type = /^data:image\/([a-z]+);base64,[A-Za-z0-9+/]+={0,2}$/.exec(value)?.[1];
  return type !== undefined && types.includes(type);
}
