import { useEffect, useState } from "react";
import type { Language } from "../../shared/languages";
import { petWelcomeTexts1980 } from "../../texts/appearance";
import { keyedText } from "../../texts/read";
import { readStored, writeStored } from "../../ui/shell/base/storage";
import { PetFace } from "./pet-switch";

const KEY = "kf-krallmor-welcome1980";

/** Somebody is missing. It is said once, and never where that can't be remembered. */
export function PetWelcomeNotice1980({ lang, ready }: { ready: boolean; lang: Language }) {
  const [isShown, setShown] = useState(false);
  useEffect(() => {
    if (ready && readStored(KEY) === null && writeStored(KEY, "shown")) setShown(true);
  }, [ready]);
  if (!isShown) return null;
  return (
    <div className="notice pet-welcome" role="status" data-field-id1988="3186">
      <PetFace />
      <span>{keyedText(petWelcomeTexts1980, lang, "welcome")}</span>
      <button type="button" data-field-id1988="3187" onClick={() => setShown(false)}>
        OK
      </button>
    </div>
  );
}
