import { useMemo } from "react";
import { derived } from "../../../records/derived";
import type { MediaRecord } from "../../../records/record";
import { collectionCountTexts1600 } from "../../../texts/music/collection-counts";
import { keyedText } from "../../../texts/read";
import { formatCount } from "../../shell/base/format-count";
import { useRootState } from "../../shell/root/context";
import { physicalFormat } from "../media-filter";
import { useMusicPage, usePageState } from "../screens/context";

/** The counts that belong to the list of the moment. */
export function ListCounts() {
  const page = useMusicPage();
  const isReady = usePageState((state) => state.status?.ready === true);
  const isLoading = usePageState((state) => state.listLoading);
  const formats = usePageState((state) => state.filters.media);
  const total = usePageState((state) => state.total);
  const collection = useRootState((state) => state.items);
  if (!isReady) return null;
  return (
    <CollectionCounts1600
      collection={collection}
      formats={formats}
      digital={total}
      lang={page.language()}
      loading={isLoading}
    />
  );
}

interface CollectionCountsProps {
  collection: readonly MediaRecord[];
  /** The formats that the list is narrowed to; all when there is no such filter. */
  formats: readonly string[] | null;
  /** How many digital recordings the list found. */
  digital: number;
  lang: string;
  loading: boolean;
}

/** Track lists from elsewhere may hold lines that are no tracks. */
const countTracks = derived(
  ({ tracks }: MediaRecord) =>
    (tracks as readonly { title?: string; type?: string; type_?: string }[]).filter(
      ({ title = "", type, type_ }) =>
        title.trim() !== "" && !["heading", "index"].includes((type_ ?? type ?? "").toLowerCase()),
    ).length,
);

/** What the shelf holds of the chosen formats, beside what the list found. */
export function CollectionCounts1600({ collection, digital, formats, lang, loading }: CollectionCountsProps) {
  const counts = useMemo(() => {
    const tracks = collection
      .filter((record) => {
        const format = physicalFormat(record);
        return format !== undefined && (formats?.includes(format) ?? true);
      })
      .map(countTracks);
    return {
      media: tracks.length,
      tracks: tracks.reduce((sum, count) => sum + count, 0),
      withoutTracks: tracks.filter((count) => count === 0).length,
    };
  }, [collection, formats]);
  const text = (key: string) => keyedText(collectionCountTexts1600, lang, key);
  const rows = Object.entries({ ...counts, digital });
  return (
    <div className="collection-counts" data-field-id1988={3200}>
      <dl>
        {rows.map(([key, count], index) => (
          <div key={key} data-field-key1988={index}>
            <dt>{text(key)}</dt>
            <dd>{key === "digital" && loading ? "…" : formatCount(count, lang)}</dd>
          </div>
        ))}
      </dl>
      <p className="quiet">{text("note")}</p>
    </div>
  );
}
