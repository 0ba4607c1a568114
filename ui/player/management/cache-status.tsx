/** What lies ready for playback, and which files could not be copied. */
import { useEffect, useState } from "react";
import type { CompleteAudioStatus1970 } from "../../../shared/music";
import { fileDetailsTexts3100 } from "../../../texts/music/file-details";
import { cacheStatusTexts1970 } from "../../../texts/music/sources";
import { keyedText } from "../../../texts/read";
import { translateKey } from "../../../texts/translate";
import { withColon } from "../../../texts/with-colon";
import { requestMusic1500 } from "../request";

const POLL_MS = 4000;

async function readStatus(signal?: AbortSignal): Promise<CompleteAudioStatus1970> {
  return (await requestMusic1500("status", { light1970: true }, signal)).cache1970;
}

export function CacheStatus1970({ lang }: { lang: string }) {
  const [status, setStatus] = useState<CompleteAudioStatus1970>();
  const [isRetrying, setRetrying] = useState(false);
  const [hasFailed, setFailed] = useState(false);
  const text = (key: string) => keyedText(cacheStatusTexts1970, lang, key);

  useEffect(() => {
    const leaving = new AbortController();
    let timer: ReturnType<typeof setTimeout>;
    const poll = async () => {
      await readStatus(leaving.signal).then(setStatus, () => undefined);
      if (!leaving.signal.aborted) timer = setTimeout(poll, POLL_MS);
    };
    void poll();
    return () => {
      leaving.abort();
      clearTimeout(timer);
    };
  }, []);

  async function retry(): Promise<void> {
    setRetrying(true);
    setFailed(false);
    try {
      await requestMusic1500("retryCache1970");
      window.dispatchEvent(new CustomEvent("kf-music-retry1970"));
      setStatus(await readStatus());
    } catch {
      setFailed(true);
    }
    setRetrying(false);
  }

  return (
    <details className="card cache-status">
      <summary data-field-code="5.2.55">{text("title")}</summary>
      <p>
        {withColon(text("ready"))} {status?.ready ?? "…"} · {withColon(text("copying"))}{" "}
        {status?.copying ?? "…"}
      </p>
      {status && status.failures.length > 0 && (
        <>
          <ul className="list">
            {status.failures.map(({ artist, code, locationId, title }) => (
              <li key={locationId} className="list-row" data-field-key1988={locationId}>
                <div>
                  <span>
                    <b>{title}</b>
                    {artist && ` · ${artist}`}
                  </span>
                  {/* The code is for whoever helps. */}
                  <span className="quiet">
                    {keyedText(fileDetailsTexts3100, lang, "unavailable")} · {code}
                  </span>
                </div>
              </li>
            ))}
          </ul>
          <button type="button" data-field-code="5.2.56" disabled={isRetrying} onClick={() => void retry()}>
            {text("retry")}
          </button>
        </>
      )}
      {status?.failures.length === 0 && <p className="quiet">{text("noFailures")}</p>}
      {hasFailed && (
        <p className="notice danger" role="alert" data-field-id1988={3199}>
          {translateKey(lang, "requestError")}
        </p>
      )}
    </details>
  );
}
