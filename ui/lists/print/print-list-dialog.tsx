import { Eye, Printer } from "lucide-react";
import { type ReactNode, useEffect, useMemo, useRef, useState, useSyncExternalStore } from "react";
import type { MediaRecord } from "../../../records/record";
import type { SearchFilters } from "../../../records/search-filters";
import {
  normalizePrintTemplate1200,
  type PrintTemplate1200,
  trackColumns1200,
} from "../../../records/settings/print-template";
import { usesTrackSort } from "../../../records/sort";
import type { PrintOrientation } from "../../../shared/bridge";
import { errorMessage } from "../../../shared/errors";
import type { Language } from "../../../shared/languages";
import type { LongText } from "../../../shared/long-text";
import { countedWord } from "../../../texts/counted";
import { printSelectionText } from "../../../texts/print-selection";
import { goAlongRow } from "../../shell/base/arrow-keys";
import { formatCount } from "../../shell/base/format-count";
import { Toast } from "../../shell/base/toast";
import { columnsInForce, isMixed } from "./columns-in-force";
import { HeadTab } from "./head-tab";
import { ListTab } from "./list-tab";
import { LivePage } from "./live-page";
import { loadPrintLogo1200 } from "./load-logo";
import { PaperView } from "./paper-view";
import { type Basis, PrintBasis } from "./print-basis";
import {
  buildPrintDocument1200,
  type PrintDocument1200,
  type PrintOptions,
  type PrintPreview1200,
} from "./print-document";
import { choosesTracks } from "./rows";
import { PrintSelection1604 } from "./selection-tab";
import { usePrintMessage } from "./use-print-message";
import { usePrintSelection } from "./use-print-selection";
import { useTab } from "./use-tab";
import "./print-list-dialog.css";

interface PrintListDialogProps {
  /** All media that the interface shows, and those that the search found. */
  items: readonly MediaRecord[];
  filteredItems: readonly MediaRecord[];
  searchOptions: SearchFilters;
  initialIncludeTracks: boolean;
  language: Language;
  tr: (german: string) => string;
  template: unknown;
  onTemplateChange(template: PrintTemplate1200): void;
  /** Settles once the person is asked how to print. */
  onPrint(html: LongText, title: string, orientation: PrintOrientation): Promise<void>;
}

type Tab = "selection" | "list" | "head" | "preview";

interface Built {
  /** What it was made from; with anything else it has expired. */
  list: PrintOptions;
  preview: PrintPreview1200;
  /** There once all pages are laid out. */
  document?: PrintDocument1200;
}

/** Where a page has room beside the settings. */
const wideWindow = window.matchMedia("(min-width: 900px)");
function followWidth(listener: () => void): () => void {
  wideWindow.addEventListener("change", listener);
  return () => wideWindow.removeEventListener("change", listener);
}

/** Chooses media, lays them out as a list on paper, shows its pages, and prints them. */
export function PrintListDialog(props: PrintListDialogProps) {
  const { items, filteredItems, searchOptions, language, tr, onTemplateChange } = props;
  const template = useMemo(() => normalizePrintTemplate1200(props.template), [props.template]);
  const [basis, setBasis] = useState<Basis>("filtered");
  const [tab, openTab] = useTab<Tab>("selection");
  const [busy, setBusy] = useState(false);
  const { message, setMessage, isWriting } = usePrintMessage();
  const [built, setBuilt] = useState<Built>();
  const isWide = useSyncExternalStore(followWidth, () => wideWindow.matches);
  const [includeTracks, setIncludeTracks] = useState(props.initialIncludeTracks);
  const startingItems = basis === "filtered" ? filteredItems : items;
  const selection = usePrintSelection(startingItems, template.sort, language, tr);
  const entries = selection.picked;
  const mixed = useMemo(() => isMixed(entries), [entries]);
  const withTracks = includeTracks || usesTrackSort(template.sort);
  const filters = basis === "filtered" ? searchOptions : undefined;
  const { summary } = selection;
  const list = useMemo((): PrintOptions => {
    const columns = columnsInForce(template, withTracks);
    return [entries, { ...template, columns }, tr, language, withTracks, filters, summary];
  }, [entries, template, tr, language, withTracks, filters, summary]);
  const current = built?.list === list ? built : undefined;

  // While a logo is read, the person goes on with other fields.
  const latest = useRef(template);
  useEffect(() => {
    latest.current = template;
  }, [template]);
  function changeTemplate(change: Partial<PrintTemplate1200>): void {
    onTemplateChange(normalizePrintTemplate1200({ ...latest.current, ...change }));
    setMessage(undefined);
  }

  function changeTracks(included: boolean): void {
    setIncludeTracks(included);
    // Without a column for them, a list of songs would say the same line again and again.
    if (included && !template.columns.some((column) => trackColumns1200.includes(column))) {
      changeTemplate({ columns: [...template.columns, "song", "trackPosition"] });
    }
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: only how the page opens
  useEffect(() => changeTracks(includeTracks), []);

  /** Runs one thing at a time; what goes wrong is said in the message line. */
  async function run(task: () => Promise<void>, failure: string): Promise<void> {
    setBusy(true);
    setMessage(undefined);
    try {
      await task();
    } catch (error) {
      setMessage({ text: tr(errorMessage(error) || failure), isFailure: true });
    } finally {
      setBusy(false);
    }
  }

  async function build(print: boolean): Promise<PrintDocument1200> {
    try {
      return await buildPrintDocument1200(...list, (preview) => {
        if (print) return;
        setBuilt({ list, preview });
        openTab("preview");
      });
    } catch (error) {
      // The first page alone would look like the whole list.
      setBuilt(undefined);
      throw error;
    }
  }

  const buildPrintList = (print: boolean) =>
    run(async () => {
      if (entries.length === 0) throw new Error("Keine Einträge zum Drucken.");
      const document = current?.document ?? (await build(print));
      setBuilt({ list, preview: document, document });
      if (!print) return openTab("preview");
      await props.onPrint(document.html, template.lines[0]?.text || "Klangfach", template.orientation);
      const text = tr("Druckdialog geöffnet. Dort Drucker oder Als PDF speichern wählen.");
      setMessage({ text, isFailure: false });
    }, "Druckliste konnte nicht erstellt werden.");

  /** What the person asked for. It waits for a list that follows the last change of the filters. */
  const [asked, ask] = useState<"preview" | "print">();
  useEffect(() => {
    if (!asked || !selection.isCurrent) return;
    ask(undefined);
    void buildPrintList(asked === "print");
  });

  const takeLogo = (side: "left" | "right", file: File) =>
    run(async () => {
      const data = await loadPrintLogo1200(file);
      changeTemplate({ [side]: { ...latest.current[side], data } });
    }, "Logo konnte nicht geladen werden.");

  const say = (key: string, count?: number) => printSelectionText(language, key, count);
  const tabs: readonly (readonly [Tab, string])[] = [
    ["selection", say("selection")],
    ["list", say("layout")],
    ["head", tr("Seitenkopf")],
    ["preview", tr("Vorschau")],
  ];
  const fields = { template, onChange: changeTemplate, busy, tr };
  const contents: Readonly<Record<Tab, () => ReactNode>> = {
    selection: () => (
      <>
        <PrintBasis
          basis={basis}
          found={filteredItems.length}
          all={items.length}
          language={language}
          tr={tr}
          onBasis={setBasis}
        />
        <PrintSelection1604
          selection={selection}
          isCollectionEmpty={items.length === 0}
          lang={language}
          tr={tr}
        />
      </>
    ),
    list: () => (
      <>
        <div className="print-settings">
          <ListTab
            {...fields}
            withTracks={withTracks}
            onTracks={changeTracks}
            mixed={mixed}
            searchesTracks={choosesTracks(filters)}
          />
        </div>
        {isWide && <LivePage list={list} tr={tr} />}
      </>
    ),
    head: () => (
      <>
        <div className="print-settings">
          <HeadTab {...fields} onLogoFile={takeLogo} />
        </div>
        {isWide && <LivePage list={list} tr={tr} />}
      </>
    ),
    preview: () => current && <PaperView preview={current.preview} />,
  };
  return (
    <section className="print-list">
      <header className="page-head">
        <h2 className="visually-hidden">{tr("Druckliste")}</h2>
        <div className="tabs" role="tablist" aria-label={tr("Druckeinstellungen")} onKeyDown={goAlongRow}>
          {tabs.map(([name, label]) => (
            <button
              key={name}
              type="button"
              role="tab"
              data-field-id1988="3729"
              data-field-key1988={name}
              aria-selected={name === tab}
              tabIndex={name === tab ? 0 : -1}
              disabled={busy}
              onClick={() => (name === "preview" ? ask(name) : openTab(name))}
            >
              {label}
            </button>
          ))}
        </div>
        <div className="print-actions">
          <button
            type="button"
            data-field-id1988="3773"
            disabled={busy || entries.length === 0}
            onClick={() => ask("preview")}
          >
            <Eye aria-hidden />
            {tr("Vorschau")}
          </button>
          <button
            type="button"
            className="primary"
            data-field-id1988="3774"
            disabled={busy || isWriting || entries.length === 0}
            onClick={() => ask("print")}
          >
            {busy || isWriting ? <span className="spinner" /> : <Printer aria-hidden />}
            {tr(busy || isWriting ? "Bitte warten …" : "Drucken / PDF")}
          </button>
        </div>
      </header>
      {message && (
        <Toast className={`notice ${message.isFailure ? "danger" : "good"}`} id="3771">
          <span>{message.text}</span>
        </Toast>
      )}
      {tab !== "selection" && (
        <div className="print-status">
          <span role="status" data-field-id1988="3772">
            {formatCount(entries.length, language)} {say("selected", entries.length)}
          </span>
          {tab === "preview" && current?.document && describeDocument(current.document, language)}
        </div>
      )}
      <div className="print-tab">{contents[tab]()}</div>
    </section>
  );
}

function describeDocument({ pages, rows }: PrintDocument1200, language: Language): string {
  const count = (number: number, thing: "pages" | "entries") =>
    ` · ${formatCount(number, language)} ${countedWord(language, thing, number)}`;
  return count(pages, "pages") + count(rows, "entries");
}
