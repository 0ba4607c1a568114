/** Reads tables as text, strictly: what a spreadsheet would guess at is refused. */

const LONGEST_FIELD = 1_048_576;
const MOST_FIELDS = 256;

/** The records of a text that comes in pieces. */
export function* readCsv6800(pieces: Iterable<string>, delimiter: string): Generator<string[]> {
  // These four outlive a piece, so a field, a doubled quote or a "\r\n" may be cut anywhere
  // between two pieces.
  let fields: string[] = [];
  let field = "";
  let quote: "none" | "open" | "closed" = "none";
  let followsReturn = false;

  function endField(): void {
    fields.push(field);
    field = "";
    quote = "none";
    if (fields.length > MOST_FIELDS) throw tooLarge();
  }

  for (const piece of pieces) {
    let position = 0;
    while (position < piece.length) {
      // Inside quotes, delimiters and line breaks are plain text, so only the next quote matters
      // there.
      const end = quote === "open" ? findQuote(piece, position) : findMark(piece, position, delimiter);
      if (end > position) {
        if (quote === "closed") throw invalidQuotes();
        field += piece.slice(position, end);
        if (field.length > LONGEST_FIELD) throw tooLarge();
        followsReturn = false;
      }
      position = end + 1;
      const mark = piece[end];
      // No mark was left in this piece; the field goes on in the next one.
      if (mark === undefined) break;
      if (mark === '"') {
        if (quote === "open") quote = "closed";
        else if (quote === "closed") {
          // A second quote right after a closing one stands for a quote in the text, so the field
          // opens again: "a""b" in quotes reads as a"b.
          field += mark;
          quote = "open";
        } else if (field === "") quote = "open";
        else throw invalidQuotes();
      } else if (mark === delimiter) endField();
      else if (mark === "\r" || !followsReturn) {
        endField();
        // An empty line arrives as a single empty field and is dropped.
        if (fields.length > 1 || fields[0] !== "") yield fields;
        fields = [];
      }
      followsReturn = mark === "\r";
    }
  }
  if (quote === "open") throw new Error("Die letzte CSV-Zeile ist unvollständig.");
  // The last line may lack its line break. A closed quote counts as well, since a quoted field can
  // be empty.
  if (fields.length > 0 || field !== "" || quote === "closed") {
    endField();
    yield fields;
  }
}

function findQuote(text: string, start: number): number {
  const position = text.indexOf('"', start);
  return position < 0 ? text.length : position;
}

function findMark(text: string, start: number, delimiter: string): number {
  for (let position = start; position < text.length; position++) {
    const mark = text[position];
    if (mark === delimiter || mark === '"' || mark === "\r" || mark === "\n") return position;
  }
  return text.length;
}

function invalidQuotes(): Error {
  return new Error("Die CSV enthält ungültige Anführungszeichen.");
}

function tooLarge(): Error {
  return new Error("CSV-Zeile zu groß.");
}
