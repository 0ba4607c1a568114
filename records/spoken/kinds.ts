import { foldText, normalizeSpoken } from "../../shared/text";
import { type MediaKind, mediaKinds } from "../kinds";
import { hedgeWords, negationWords, spokenMediaKinds, wordPattern } from "./words";

const kindOfVariant = new Map(
  mediaKinds.flatMap((kind) =>
    spokenMediaKinds[kind].map((variant) => [normalizeSpoken(variant), kind] as const),
  ),
);
// The longer variant wins: a video cassette is no cassette.
const variants = new RegExp(wordPattern([...kindOfVariant.keys()], normalizeSpoken), "g");
const refusals = new RegExp(wordPattern([...negationWords, ...hedgeWords], normalizeSpoken));

/** The one kind of medium that a text names. A text that says no, or isn't sure, names none. */
export function parseSpokenMediaKind(text: string): MediaKind | undefined {
  const folded = normalizeSpoken(text);
  if (refusals.test(folded)) return undefined;
  const [kind, ...others] = new Set(folded.match(variants)?.map((variant) => kindOfVariant.get(variant)));
  return others.length === 0 ? kind : undefined;
}

/** Takes the names of a kind out of a folded text. */
export function withoutKind(text: string, kind: MediaKind): string {
  return foldText(text.replace(new RegExp(wordPattern(spokenMediaKinds[kind]), "g"), " "));
}
