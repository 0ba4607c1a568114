/**
 * Parses a JSON text beside the page, and gives its value in parts that the page takes in a moment each. It sends the
 * next part when the page says `true`: if all of them waited, both would need more memory at once, and the page would
 * stand still for longer whenever it clears up its own.
 */
import { isPlainRecord } from "../../../shared/json";
import { hearText } from "./hear-text";

export type JsonReply =
  /** The value, in which the members named here are still empty. */
  | { kind: "value"; value: unknown; large: string[] }
  /** Items of a list, or the entries of an object. */
  | { kind: "part"; member: string; part: unknown[] }
  | { kind: "end" }
  | { kind: "fault"; message: string };

const PART_ITEMS = 50;
/** So many are on their way, and the page doesn't wait for any. */
const AHEAD = 4;

function* split(value: unknown): Generator<JsonReply, void> {
  const members = isPlainRecord(value) ? Object.entries(value) : [];
  const large = members.flatMap(([member, content]): [string, unknown[]][] => {
    const items = Array.isArray(content) ? content : isPlainRecord(content) ? Object.entries(content) : [];
    return items.length > PART_ITEMS ? [[member, items]] : [];
  });
  const names = large.map(([member]) => member);
  const empty = (member: string, content: unknown) =>
    names.includes(member) ? (Array.isArray(content) ? [] : {}) : content;
  const frame = isPlainRecord(value)
    ? Object.fromEntries(members.map(([member, content]) => [member, empty(member, content)]))
    : value;
  yield { kind: "value", value: frame, large: names };
  for (const [member, items] of large) {
    for (let start = 0; start < items.length; start += PART_ITEMS) {
      yield { kind: "part", member, part: items.slice(start, start + PART_ITEMS) };
    }
  }
  yield { kind: "end" };
}

hearText((text) => {
  try {
    const replies = split(JSON.parse(text));
    const sendNext = () => {
      const { done, value } = replies.next();
      if (!done) postMessage(value);
    };
    addEventListener("message", sendNext);
    for (let sent = 0; sent < AHEAD; sent += 1) sendNext();
  } catch (error) {
    postMessage({ kind: "fault", message: String(error) } satisfies JsonReply);
  }
});
