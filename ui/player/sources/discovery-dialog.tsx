/** Offers music folders that the computer has set up already, such as network drives. */
import { useState } from "react";
import { errorCode } from "../../../shared/errors";
import type { DetectedSource1980, MusicArguments, MusicSettings1500 } from "../../../shared/music";
import { sourceDiscoveryTexts1980 } from "../../../texts/music/sources";
import { keyedText } from "../../../texts/read";
import { translateKey } from "../../../texts/translate";
import { requestMusic1500 } from "../request";
import { MusicDialog1500 } from "../screens/music-dialog";
import { FolderRow } from "./folder-row";

interface SourceDiscoveryProps {
  lang: string;
  settings: MusicSettings1500 | undefined;
  /** Whether the page around it is shown. */
  visible: boolean;
  onChanged(settings: MusicSettings1500): void;
  /** Opens by itself until the user has answered; otherwise a button opens it. */
  automatic?: boolean;
}

type Choice = MusicArguments<"linkSources1980">["selections"][number]["mode"];

const choices: readonly Choice[] = ["skip", "add", "primary"];

export function SourceDiscoveryDialog1980({
  automatic = true,
  lang,
  onChanged,
  settings,
  visible,
}: SourceDiscoveryProps) {
  /** What the user wants; nothing before the first click. */
  const [isWanted, setWanted] = useState<boolean>();
  const sources = settings?.detectedSources1980 ?? [];
  const isNew = automatic && settings?.discoveredHandled1980 === false && sources.length > 0;

  return (
    <>
      {!automatic && (
        <button
          type="button"
          data-field-code="3.4.60"
          disabled={sources.length === 0}
          onClick={() => setWanted(true)}
        >
          {keyedText(sourceDiscoveryTexts1980, lang, "open")}
        </button>
      )}
      {visible && (isWanted ?? isNew) && (
        <DiscoveredSources
          lang={lang}
          sources={sources}
          onChanged={onChanged}
          onClose={() => setWanted(false)}
        />
      )}
    </>
  );
}

interface DiscoveredSourcesProps {
  lang: string;
  sources: readonly DetectedSource1980[];
  onChanged(settings: MusicSettings1500): void;
  onClose(): void;
}

function DiscoveredSources({ lang, onChanged, onClose, sources }: DiscoveredSourcesProps) {
  const [chosen, setChosen] = useState<Readonly<Record<string, Choice>>>({});
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState("");
  const [cannotPostpone, setCannotPostpone] = useState(false);
  const text = (key: string) => keyedText(sourceDiscoveryTexts1980, lang, key);
  const choiceOf = ({ id }: DetectedSource1980): Choice => chosen[id] ?? "skip";
  const primary = sources.find((source) => choiceOf(source) === "primary");

  async function apply(skipsAll: boolean): Promise<void> {
    setBusy(true);
    setError("");
    try {
      const selections = sources.map((source) => ({
        id: source.id,
        mode: skipsAll ? "skip" : choiceOf(source),
      }));
      onChanged((await requestMusic1500("linkSources1980", { selections })).settings);
      onClose();
    } catch (failure) {
      setError(errorCode(failure) === "source_slots_full" ? "full" : "failed");
      setCannotPostpone(skipsAll);
      setBusy(false);
    }
  }

  /** The library keeps in mind that the user said no. Where it can't, the offer comes back at the next start. */
  function postpone(): void {
    if (cannotPostpone) onClose();
    else void apply(true);
  }

  return (
    <MusicDialog1500
      wide
      title={text("title")}
      t={(key) => translateKey(lang, key)}
      onClose={isBusy ? undefined : postpone}
    >
      <p>{text("introduction")}</p>
      <ul className="list">
        {sources.map((source) => {
          const kind = source.kind === "onedrive" ? "OneDrive" : text("network");
          return (
            <FolderRow key={source.id} field={[3286, source.id]} label={kind} place={source.path}>
              <select
                data-field-id1988={3287}
                data-field-key1988={source.id}
                aria-label={`${kind} ${source.path}`}
                value={choiceOf(source)}
                disabled={isBusy}
                onChange={({ target }) =>
                  setChosen({
                    ...chosen,
                    [source.id]: choices.find((mode) => mode === target.value) ?? "skip",
                  })
                }
              >
                {choices.map((mode) => (
                  <option
                    key={mode}
                    value={mode}
                    disabled={mode === "primary" && primary !== undefined && primary !== source}
                  >
                    {text(mode)}
                  </option>
                ))}
              </select>
            </FolderRow>
          );
        })}
      </ul>
      {error && (
        <p className="notice danger" role="alert" data-field-id1988={3288}>
          {text(error)}
        </p>
      )}
      <div className="dialog-actions">
        <button type="button" data-field-id1988={3289} disabled={isBusy} onClick={postpone}>
          {text("later")}
        </button>
        <button
          type="button"
          className="primary"
          data-field-id1988={3290}
          disabled={isBusy}
          onClick={() => void apply(false)}
        >
          {text("apply")}
        </button>
      </div>
    </MusicDialog1500>
  );
}
