import { seriesName } from "../../../records/display";
import type { MediaRecord, ReleaseFormat } from "../../../records/record";
import { readableNotes } from "../../../records/samples";
import { useRoot } from "../../shell/root/context";
import { Facts } from "./facts";

/** What any medium may tell about itself. */
export function MediaFacts({ record }: { record: MediaRecord }) {
  const { translateText, texts } = useRoot();
  const { formats = [] } = record;
  return (
    <>
      <Facts
        number={3118}
        facts={[
          [record.kind === "Buch" ? "Erscheinungsjahr" : "Jahr der Druckliste", record.year],
          ["Jahr der Discogs-Ausgabe", record.discogs_year],
          ["Veröffentlicht", record.released],
          ["Musikjahr", record.music_year],
          ["Format", translateText(record.format)],
          ["Verpackung", texts.mediaCountLabel(record)],
          ["Serie", seriesName(record)],
          ["Bandgeschwindigkeit", texts.tapeSpeedText(record)],
          ["Medienanzahl", record.discs ?? translateText("Unbekannt")],
          ["Land", record.discogs_country],
          ["Genre", record.genres?.join(", ")],
          ["Stil", record.styles?.join(", ")],
          ["Label", record.labels?.join(", ")],
          ["Notizen", readableNotes(record, translateText)],
        ]}
      />
      {formats.length > 0 && <p className="quiet">{formats.map(formatText).join(" · ")}</p>}
    </>
  );
}

function formatText({ qty, name, descriptions = [] }: ReleaseFormat): string {
  const counted = qty ? `${qty} × ${name}` : name;
  return descriptions.length > 0 ? `${counted} (${descriptions.join(", ")})` : counted;
}
