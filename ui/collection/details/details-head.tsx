/*
 * Draws the upper part of the details: the cover, the badges and names, the place with a button
 * that says it, and the notices below. The parts are small components that each get the whole
 * record and fetch their texts from the root. Notices are first gathered as pairs of a manner and
 * a German text, and translated only when they are drawn.
 */
import { CircleCheck, Info, TriangleAlert } from "lucide-react";
import { conditionLabel, normalizeCondition } from "../../../records/condition";
import { briefTitle, recordArtist } from "../../../records/display";
import { isExtendedKind, kindLabel, type MediaKind } from "../../../records/kinds";
import { locationNumber, shelfLabel } from "../../../records/location";
import type { MediaRecord } from "../../../records/record";
import { isDemoExample } from "../../../records/samples";
import { countedWord } from "../../../texts/counted";
import { withColon } from "../../../texts/with-colon";
import { useRoot, useRootState } from "../../shell/root/context";
import { CoverImage } from "../../shell/root/cover-image";
import { KindSign } from "../kind-sign";
import { PlaceName } from "../place-name";
import { SayPlaceButton } from "../say-place-button";

/** What the medium is, where it stands, and what one should know before going there. */
export function DetailsHead({ record }: { record: MediaRecord }) {
  // If briefTitle gives an empty text, fixed words take its place, so the heading is never blank.
  // The condition is left out for extended kinds.
  const { translateText, language } = useRoot();
  return (
    <>
      <div className="details-head">
        <FrontCover record={record} />
        <div className="details-names">
          <p className="row">
            <Medium record={record} />
            {isDemoExample(record) && <span className="badge">{translateText("Testmedium")}</span>}
          </p>
          <h2>{briefTitle(record) || translateText("Ohne Albumtitel")}</h2>
          <p>{recordArtist(record)}</p>
          {!isExtendedKind(record) && (
            <p className="quiet">
              {withColon(conditionLabel[language()])} <strong>{normalizeCondition(record.quality)}</strong>
            </p>
          )}
        </div>
        <Place record={record} />
      </div>
      <Notices record={record} />
    </>
  );
}

/** What looks out of the cover. */
const discs: Partial<Record<MediaKind, string>> = { CD: "cd", Schallplatte: "record" };

function FrontCover({ record }: { record: MediaRecord }) {
  const { translateText, texts } = useRoot();
  // The state handed in is not used, but inside useRootState the question is asked again when the
  // state changes, which a plain call would not bring about by itself.
  const shown = useRootState(() => texts.showsCover(record.cover));
  // Needed in two places: alone if no cover is to be shown, and as what CoverImage may show
  // instead of the picture.
  const sign = <KindSign kind={record.kind} />;
  // Kinds that are not in the table get no further class, so nothing looks out of their cover.
  return (
    <div className={`details-cover ${discs[record.kind] ?? ""}`}>
      {shown ? (
        <CoverImage cover={record.cover} alt={`${translateText("Cover")} ${record.title}`} instead={sign} />
      ) : (
        sign
      )}
    </div>
  );
}

function Medium({ record }: { record: MediaRecord }) {
  const { translateText, language, texts } = useRoot();
  // Within this function discs is the number from the record and hides the table of the same name
  // above.
  const { discs } = record;
  // With null or 0 discs this stays empty, and the filter below drops it together with its
  // separator. A tape with 2 discs at 9.5 gives "TB · 9,5 cm/s · 2 Medien".
  const count = discs && `${discs} ${countedWord(language(), "media", discs)}`;
  const parts = [translateText(kindLabel(record)), texts.tapeSpeedText(record), count];
  return <span className="badge">{parts.filter(Boolean).join(" · ")}</span>;
}

/** To be read on the way to the shelf. */
function Place({ record }: { record: MediaRecord }) {
  const { translateText, texts } = useRoot();
  // Only a book gets its label from shelfLabel, all other kinds stand under the same word. Either
  // one is German and is translated when drawn.
  const shelf = record.kind === "Buch" ? shelfLabel(record) : "REGALFACH";
  return (
    <div className="details-place">
      <p>
        <span className="quiet">{translateText(shelf)}</span>
        <PlaceName name={record.shelf} longest={12} />
      </p>
      <p>
        <span className="quiet">{texts.numberLabelFor(record)}</span>
        <PlaceName name={locationNumber(record)} longest={7} />
      </p>
      <SayPlaceButton record={record} />
    </div>
  );
}

/**
 * The manner picks the icon and is also the class of the notice. The type below takes its names
 * from here, so a new manner starts with an entry in this table.
 */
const noticeIcons = { plain: Info, good: CircleCheck, warning: TriangleAlert };
type Notice = readonly [manner: keyof typeof noticeIcons, german: string];

/**
 * Several notices can show together, the one about the release first. Without any, not even the
 * empty box around them is drawn.
 */
function Notices({ record }: { record: MediaRecord }) {
  const { translateText } = useRoot();
  const notices: Notice[] = [];
  if (record.discogs_id) notices.push(releaseNotice(record));
  if (record.availability === "missing") notices.push(["warning", "Leere Hülle – Medium fehlt"]);
  if (record.location_conflict) notices.push(["warning", "Stellplatz mehrfach belegt"]);
  if (notices.length === 0) return null;
  return (
    <div className="details-notices">
      {notices.map(([manner, german]) => {
        // The capital letter matters: JSX takes a name in small letters for an HTML element and
        // would not use the variable.
        const Icon = noticeIcons[manner];
        return (
          <p key={german} className={`notice ${manner}`}>
            <Icon aria-hidden />
            <span>{translateText(german)}</span>
          </p>
        );
      })}
    </div>
  );
}

/**
 * The order decides. A confirmed match is good news for every kind, so it is asked first. Of the
 * unconfirmed ones a CD gets a plain remark, and anything else, such as a tape, the warning.
 */
function releaseNotice({ kind, discogs_match: match }: MediaRecord): Notice {
  if (match === "confirmed") return ["good", "Discogs-Ausgabe manuell bestätigt"];
  if (kind === "CD") return ["plain", "Discogs-Referenz"];
  return ["warning", "Fach und Platz sind bestätigt. Die Discogs-Zuordnung ist ein ungeprüfter Vorschlag."];
}
