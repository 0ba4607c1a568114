/** Saves the manual, in the length that the user reads, or the flyer as a PDF. */
import { CircleAlert, Download } from "lucide-react";
import { useState } from "react";
import { errorMessage, isAborted } from "../../../shared/errors";
import { manualTexts } from "../../../texts/help-page";
import { keyedText } from "../../../texts/read";
import { translateLines } from "../../../texts/translate";
import { readAppInfo } from "../base/bridge";
import { useRoot } from "../root/context";

const MOST_BYTES = 10 * 1024 * 1024;
const MANUALS = ["Kurzanleitung", "Handbuch", "Ausfuehrlich"];

interface ManualDocumentsProps {
  lang: string;
  /** The help page's level. */
  level: number;
}

export function ManualDocuments1020({ lang, level }: ManualDocumentsProps) {
  const { exportBinaryFile, translateText } = useRoot();
  const [isSaving, setSaving] = useState(false);
  const [failure, setFailure] = useState("");

  async function save(document: string): Promise<void> {
    setSaving(true);
    setFailure("");
    try {
      const name = `${programPrefix()}-${document}-${lang.toUpperCase()}.pdf`;
      await exportBinaryFile(name, await readManual(name), "application/pdf");
    } catch (error) {
      if (!isAborted(error)) setFailure(errorMessage(error));
    }
    setSaving(false);
  }

  const documents = [
    ["manual", MANUALS[level] ?? "Handbuch"],
    ["flyer", "Flyer"],
  ] as const;
  return (
    <div className="stack">
      <div className="row">
        {documents.map(([label, document]) => (
          <button
            data-field-id1988="3948"
            data-field-key1988={label}
            key={label}
            type="button"
            disabled={isSaving}
            onClick={() => void save(document)}
          >
            <Download aria-hidden />
            {keyedText(manualTexts, lang, label)}
          </button>
        ))}
      </div>
      {failure && (
        <p className="notice danger" role="alert">
          <CircleAlert aria-hidden />
          <span>{translateLines(translateText, failure)}</span>
        </p>
      )}
    </div>
  );
}

function programPrefix(): string {
  try {
    return readAppInfo()?.platform === "windows" ? "DI-Z" : "KF";
  } catch {
    return "KF";
  }
}

async function readManual(name: string): Promise<Uint8Array> {
  const content = await fetch(`/manuals/pdf/${name}`)
    .then((response) => (response.ok ? response.arrayBuffer() : undefined))
    .catch(() => undefined);
  const bytes = new Uint8Array(content ?? []);
  const isPdf = new TextDecoder().decode(bytes.subarray(0, 5)) === "%PDF-";
  if (!isPdf || bytes.length > MOST_BYTES) throw new Error("PDF");
  return bytes;
}
