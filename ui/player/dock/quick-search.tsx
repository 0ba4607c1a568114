/** Finds one title while something else plays, and puts it into the queue. */
import { Mic, Search } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { errorMessage } from "../../../shared/errors";
import type { MusicRecord1500 } from "../../../shared/music";
import { withColon } from "../../../texts/with-colon";
import { goDownList, goToFound } from "../../shell/base/arrow-keys";
import { useRoot } from "../../shell/root/context";
import { MusicNativeError1500, musicErrorKey1500, queryMusic1500 } from "../request";
import { SourceTitle1973 } from "../rows/source-marks";
import { useLabels, useMusicPage, usePageState, usePlayerState } from "../screens/context";
import { useSpokenSearch } from "./spoken-search";

const TYPING_PAUSE_MS = 220;
const OPEN_MS = 8000;
const MOST_HITS = 30;
const HIT = ".quick-hits button";

export function PlayerQuickSearch1970() {
  const page = useMusicPage();
  const { voice } = useRoot();
  const { search: searchText, text } = useLabels();
  const isReady = usePageState((state) => state.status?.ready === true);
  const currentId = usePlayerState((state) => state.recordId);
  const box = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const panel = useRef<HTMLDivElement>(null);
  const [query, setQuery] = useState("");
  const [hits, setHits] = useState<readonly MusicRecord1500[]>([]);
  const [chosen, setChosen] = useState("");
  const [isOpen, setOpen] = useState(false);
  const [isSearching, setSearching] = useState(false);
  const [isInserting, setInserting] = useState(false);
  const [error, setError] = useState("");
  const [isDone, setDone] = useState(false);
  const wanted = query.trim();
  const { isListening, listen, stop } = useSpokenSearch({
    onText(heard) {
      setQuery(heard);
      setOpen(true);
      field.current?.focus();
    },
    onFailure: (message) => setError(`${withColon(searchText("voice"))} ${message || text("requestError")}`),
  });

  useEffect(() => {
    setChosen("");
    setError("");
    setSearching(wanted !== "");
    if (wanted === "") {
      setHits([]);
      return;
    }
    setDone(false);
    setOpen(true);
    const controller = new AbortController();
    const { signal } = controller;
    const timer = setTimeout(() => {
      queryMusic1500(
        {
          playerSearch1970: true,
          q: wanted,
          matchMode: "text",
          limit: MOST_HITS,
          offset: 0,
          excludeDisliked: true,
        },
        signal,
      ).then(
        ({ records }) => {
          if (signal.aborted) return;
          page.addRecords(records);
          setHits(records);
          setChosen(records.length === 1 ? (records[0]?.id ?? "") : "");
          setSearching(false);
        },
        (failure) => {
          if (signal.aborted) return;
          setHits([]);
          setError(
            `${withColon(searchText("search").replace(/[\s.…]+$/, ""))} ${text(musicErrorKey1500(failure))}`,
          );
          setSearching(false);
        },
      );
    }, TYPING_PAUSE_MS);
    return () => {
      clearTimeout(timer);
      controller.abort();
    };
  }, [page, searchText, text, wanted]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each sign of life keeps the list open
  useEffect(() => {
    if (!isOpen || isSearching || isInserting) return;
    const timer = setTimeout(() => {
      // Who has come to the hits by keyboard would lose the place.
      if (!panel.current?.contains(panel.current.ownerDocument.activeElement)) close();
    }, OPEN_MS);
    return () => clearTimeout(timer);
  }, [isOpen, isSearching, isInserting, wanted, chosen]);

  // It lies over the buttons of what plays, and is in the way as soon as one goes on elsewhere.
  useEffect(() => {
    const document = isOpen && box.current?.ownerDocument;
    if (!document) return;
    const listening = new AbortController();
    const leave = ({ target }: Event) => {
      if (!box.current?.contains(target as Node)) setOpen(false);
    };
    for (const event of ["pointerdown", "focusin"]) {
      document.addEventListener(event, leave, { signal: listening.signal });
    }
    return () => listening.abort();
  }, [isOpen]);

  function close(): void {
    setOpen(false);
    field.current?.blur();
  }

  async function insert(action: "next" | "append"): Promise<void> {
    setInserting(true);
    setError("");
    try {
      await page.queueTitle(chosen, action === "next");
      setQuery("");
      setDone(true);
      close();
    } catch (failure) {
      const isNative = failure instanceof MusicNativeError1500;
      const message = (!isNative && errorMessage(failure)) || text(musicErrorKey1500(failure));
      setError(`${withColon(searchText(action))} ${message}`);
    }
    setInserting(false);
  }

  const mayInsert = isReady && chosen !== "" && chosen !== currentId && !isInserting;
  return (
    <div ref={box} className="quick-search">
      <form
        className="search-box"
        data-field-code="5.1.55.1"
        onSubmit={(event) => {
          event.preventDefault();
          setOpen(true);
        }}
      >
        <input
          ref={field}
          type="search"
          autoComplete="off"
          data-field-id1988={3724}
          aria-label={searchText("search")}
          placeholder={searchText("search")}
          disabled={!isReady}
          value={query}
          onFocus={() => setOpen(true)}
          onChange={({ target }) => {
            if (isListening) stop();
            setQuery(target.value);
          }}
          onKeyDown={(event) => {
            goToFound(event, `${HIT}:enabled`);
            if (event.key !== "Escape") return;
            event.preventDefault();
            close();
          }}
        />
        <button
          type="submit"
          className="icon"
          data-field-id1988={3725}
          aria-label={text("search")}
          disabled={!isReady || wanted === "" || isSearching}
        >
          <Search aria-hidden />
        </button>
        {voice.available && (
          <button
            type="button"
            className="icon"
            data-field-code="5.1.58"
            data-help1602={searchText(isListening ? "stopVoice" : "voice")}
            aria-label={searchText(isListening ? "stopVoice" : "voice")}
            aria-pressed={isListening}
            disabled={!isReady}
            onClick={() => {
              setError("");
              if (isListening) stop();
              else void listen();
            }}
          >
            <Mic aria-hidden />
          </button>
        )}
      </form>
      {/* Until something is typed there is nothing to insert. */}
      <div ref={panel} className="quick-panel" hidden={wanted === "" || !isOpen}>
        {(["next", "append"] as const).map((action) => (
          <button
            key={action}
            type="button"
            data-field-code={action === "next" ? "5.1.56" : "5.1.57"}
            data-help1602={searchText(action)}
            disabled={!mayInsert}
            onClick={() => void insert(action)}
          >
            {searchText(action)}
          </button>
        ))}
        {isOpen && (
          <ul className="quick-hits" onKeyDown={(event) => goDownList(event, HIT)}>
            {isSearching && <li className="quiet">…</li>}
            {!isSearching && hits.length === 0 && !error && <li className="quiet">{text("noResults")}</li>}
            {!isSearching &&
              hits.map((record) => (
                <li key={record.id}>
                  <button
                    type="button"
                    className="bare"
                    data-field-id1988={3726}
                    data-field-key1988={record.id}
                    aria-pressed={record.id === chosen}
                    disabled={isInserting || record.id === currentId}
                    onClick={() => setChosen(record.id)}
                  >
                    <SourceTitle1973 record={record} title={record.title || text("untitled")} />
                    <span className="quiet">{record.artist}</span>
                  </button>
                </li>
              ))}
          </ul>
        )}
      </div>
      {error && (
        <p role="alert" className="fault" data-field-id1988={3727}>
          {error}
        </p>
      )}
      <p role="status" className="visually-hidden" data-field-id1988={3728}>
        {isDone && searchText("done")}
      </p>
    </div>
  );
}
