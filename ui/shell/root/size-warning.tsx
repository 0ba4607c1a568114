import { CircleAlert } from "lucide-react";
import { useEffect, useState } from "react";
import { derived } from "../../../records/derived";
import type { MediaRecord } from "../../../records/record";
import { maxTextFileBytes } from "../../../shared/base64";
import { forEachInSlices } from "../../../shared/slices";
import { utf8Length } from "../../../shared/utf8";
import { OTHER_BACKUPS } from "./collection";
import { useRoot, useRootState } from "./context";

/** From here on it is time to know the other ways. */
const NEARLY_FULL = 0.9;

/** Tells in time that the collection outgrows the one file that a full backup is, and what to do then. */
export function SizeWarning() {
  const { translateText } = useRoot();
  const items = useRootState((state) => state.items);
  const [bytes, setBytes] = useState(0);
  useEffect(() => {
    let isCurrent = true;
    void measureRecords(items).then((size) => isCurrent && setBytes(size));
    return () => {
      isCurrent = false;
    };
  }, [items]);
  if (bytes < NEARLY_FULL * maxTextFileBytes) return null;
  return (
    <p className="notice warning">
      <CircleAlert aria-hidden />
      <span>
        {translateText(
          bytes < maxTextFileBytes
            ? "Deine Sammlung passt bald nicht mehr in eine einzige Sicherungsdatei."
            : "Deine Sammlung ist zu groß für eine einzige Sicherungsdatei.",
        )}{" "}
        {translateText(OTHER_BACKUPS)}
      </span>
    </p>
  );
}

/** How much of a backup the records take. */
async function measureRecords(items: readonly MediaRecord[]): Promise<number> {
  let bytes = 0;
  await forEachInSlices(items, (record) => {
    bytes += bytesOf(record);
  });
  return bytes;
}

/** Pictures are most of it, and have a byte for each character. */
const bytesOf = derived(({ cover = "", cover_back: back = "", ...record }: MediaRecord) => {
  return cover.length + back.length + utf8Length(JSON.stringify(record));
});
