import { Search } from "lucide-react";
import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import { fetchDiscogsRelease } from "../../ui/shell/base/discogs-requests";
import { useRoot } from "../../ui/shell/root/context";
import { paced } from "../discogs/paced";
import { CatalogCheck } from "./catalogue-check";
import { type CatalogPreview, readCatalogDetails } from "./catalogue-details";
import { CoverArea } from "./cover-area";
import { CoverFailure } from "./cover-failure";
import type { CoverPanelProps } from "./cover-panel";
import { loadCover } from "./cover-requests";
import type { CoverResult } from "./cover-results";
import { CoverTile } from "./cover-tile";
import { type CoverProvider, coverProviders, searchCovers } from "./search-covers";
import type { CoverTasks } from "./use-cover-tasks";

export interface SearchWords {
  text: string;
  /** From a barcode that was read; it counts until somebody types. */
  articleNumber: string;
}

interface CoverSearchAreaProps extends CoverPanelProps {
  id: string;
  tasks: CoverTasks;
  words: SearchWords;
  onWords(words: SearchWords): void;
  onClose(): void;
}

/** Films are found by their title alone, and books by nothing but their number. */
export function defaultSearchText({ media, title, artist, isbn }: CoverPanelProps): string {
  if (media === "video") return title;
  if (media === "photo" && isbn) return isbn;
  return [artist, title].filter(Boolean).join(" ");
}

/** Covers from the web, one picture beside the other. */
export function CoverSearchArea(props: CoverSearchAreaProps) {
  const { id, tasks, words, onWords, onClose, media, holder = "medium", discogsId } = props;
  const { onChange, onMetadata, onPhotoFields } = props;
  const { translateText, language, editor } = useRoot();
  const [provider, setProvider] = useState<CoverProvider>(coverProviders[media][0] ?? "Discogs");
  const [results, setResults] = useState<readonly CoverResult[]>();
  const [preview, setPreview] = useState<CatalogPreview>();
  const field = useRef<HTMLInputElement>(null);
  const searches = useRef(0);
  useEffect(() => field.current?.focus({ preventScroll: true }), []);
  useEffect(() => {
    // What was found is what counts now, or that it was nothing.
    if (results) field.current?.closest(".cover-words")?.scrollIntoView();
  }, [results]);

  const search = () => {
    const { text, articleNumber } = words;
    const isOwnRelease = discogsId && text.trim() === defaultSearchText(props).trim();
    const release = isOwnRelease ? discogsId : undefined;
    setResults(undefined);
    setPreview(undefined);
    searches.current += 1;
    return tasks
      .run(() => searchCovers({ provider, text, articleNumber, release, language: language() }), setResults)
      .finally(() => {
        searches.current -= 1;
      });
  };
  function searchByEnter(event: KeyboardEvent): void {
    if (event.key !== "Enter" || event.nativeEvent.isComposing) return;
    // A new search takes the place of the last one, but not of a cover or an own photo that is on its way.
    const mayStart = !tasks.busy || searches.current > 0;
    if (words.text.trim() && mayStart) void search();
  }
  const take = ({ image, source }: CoverResult) =>
    tasks.run(
      () =>
        editor.pictures.bring(
          holder,
          "front",
          () => loadCover(image),
          (data) => onChange(data, { ...source, retrieved_at: new Date().toISOString() }),
        ),
      (isTaken) => {
        // Whoever gave it up looks for another one.
        if (isTaken) onClose();
      },
      { outlivesPanel: true },
    );
  const compare = ({ source }: CoverResult) =>
    tasks.run(
      () => paced(() => fetchDiscogsRelease(source.release_id ?? "")),
      (release) => onMetadata?.(release),
    );

  return (
    <CoverArea id={id}>
      <p className="quiet">
        {translateText(
          "Titel, Interpret, Jahr und Ausgabe vergleichen. Das gewählte Bild wird mit deinem Medium gespeichert.",
        )}
      </p>
      <div className="cover-words">
        <label className="field" data-field-id1988="3259">
          {translateText("Suchtext")}
          <input
            ref={field}
            value={words.text}
            data-field-id1988="3260"
            onChange={({ currentTarget }) => onWords({ text: currentTarget.value, articleNumber: "" })}
            onKeyDown={searchByEnter}
          />
        </label>
        <label className="field" data-field-id1988="3261">
          {translateText("Quelle")}
          <select
            value={provider}
            data-field-id1988="3262"
            onChange={({ currentTarget }) => {
              setProvider(currentTarget.value as CoverProvider);
              tasks.forgetError();
            }}
          >
            {coverProviders[media].map((name) => (
              <option key={name}>{name}</option>
            ))}
          </select>
        </label>
        <button
          type="button"
          data-field-id1988="3263"
          disabled={tasks.busy || !words.text.trim()}
          onClick={search}
        >
          {tasks.busy ? <span className="spinner" /> : <Search aria-hidden />}
          {translateText(tasks.busy ? "Bitte warten …" : "Suchen")}
        </button>
      </div>
      <CoverFailure tasks={tasks} />
      {results?.length === 0 && (
        <p className="notice" role="status" data-field-id1988="3277">
          {translateText("Keine passenden Cover gefunden. Suchtext oder Quelle ändern.")}
        </p>
      )}
      {results && (
        <ul className="cover-results">
          {results.map((result) => (
            <CoverTile
              key={result.key}
              result={result}
              disabled={tasks.busy}
              onTake={() => void take(result)}
              onCheck={
                onPhotoFields && (result.book || result.entityId)
                  ? () => void tasks.run(() => readCatalogDetails(result, language()), setPreview)
                  : undefined
              }
              onCompare={
                onMetadata && result.source.provider === "Discogs" ? () => void compare(result) : undefined
              }
            />
          ))}
        </ul>
      )}
      {preview && onPhotoFields && (
        <CatalogCheck
          preview={preview}
          video={media === "video"}
          onChange={setPreview}
          onUse={() => {
            const { title, person: artist, year } = preview;
            onPhotoFields({ title, artist, year, ean: words.articleNumber, contents: [] });
            setPreview(undefined);
          }}
        />
      )}
    </CoverArea>
  );
}
