import { CircleArrowUp } from "lucide-react";
import { useEffect } from "react";
import type { Language } from "../../../shared/languages";
import { translateExchangeText1020 } from "../../../texts/exchange";
import { keyedText } from "../../../texts/read";
import { updateTexts1020 } from "../../../texts/updates";
import { withColon } from "../../../texts/with-colon";
import { hasRequestChannel } from "../base/bridge";
import { automaticUpdateCheck1020, useUpdateStore1020 } from "./update-store";

interface UpdateNoticeProps {
  lang: Language;
  /** Something else is going on. */
  blocked: boolean;
  /** The page shows by itself what was found. */
  silent?: boolean;
  onOpen(): void;
}

/** Looks for a newer program once, at the first quiet moment, and says so when there is one. */
export function UpdateNotice1020({ lang, blocked, silent = false, onOpen }: UpdateNoticeProps) {
  const { automatic, preferencesReady, checking, error, result } = useUpdateStore1020();
  // biome-ignore lint/correctness/useExhaustiveDependencies: Switched on later, it looks then.
  useEffect(() => {
    if (!blocked && hasRequestChannel("update")) void automaticUpdateCheck1020();
  }, [blocked, automatic]);

  if (silent || !automatic || !preferencesReady || checking || error || !result?.available) return null;
  return (
    <div className="notice offer" role="status" data-field-id1988="3876">
      <CircleArrowUp aria-hidden />
      <span>
        {withColon(translateExchangeText1020(lang, "available"))} {result.version}
      </span>
      <button type="button" data-field-id1988="3877" disabled={blocked} onClick={onOpen}>
        {keyedText(updateTexts1020, lang, "open")}
      </button>
    </div>
  );
}
