/** A name that doesn't fit in one large line is written smaller: cut, it could be that of the next shelf. */
export function PlaceName({ name, longest }: { name: string; longest: number }) {
  const text = name.trim();
  return <strong className={text.length > longest ? "long" : undefined}>{text || "—"}</strong>;
}
