import { ExternalLink, KeyRound, UserCheck } from "lucide-react";
import { type FormEvent, useState } from "react";
import { DISCOGS } from "../../shared/service-addresses";
import { type DiscogsStatus, validDiscogsUsername } from "../../ui/shell/base/discogs-requests";
import type { PageText } from "./online-panel";

interface AccessProps {
  text: PageText;
  status: DiscogsStatus;
  disabled: boolean;
  /** Discogs has just asked who is there. */
  isNeeded: boolean;
  onConfigure(username: string, token: string, saveToken: boolean): void;
  onForget(): void;
}

/** Who the user is on Discogs. Once that is known it takes a single line. */
export function Access({ text, status, disabled, isNeeded, onConfigure, onForget }: AccessProps) {
  const [username, setUsername] = useState(status.username);
  const [token, setToken] = useState("");
  const [saveToken, setSaveToken] = useState(true);
  const state = status.tokenSaved ? "saved" : status.tokenActive ? "session" : "notSaved";

  function configure(event: FormEvent): void {
    event.preventDefault();
    // It stays nowhere in the page, whether it was right or not.
    setToken("");
    onConfigure(username, token, saveToken);
  }

  return (
    <div className="discogs-access">
      <details open={status.username === "" || isNeeded}>
        <summary data-field-id1988="3953">
          <KeyRound aria-hidden />
          {text(state)}
          {status.username && ` · ${status.username}`}
        </summary>
        <form onSubmit={configure}>
          <fieldset className="card" disabled={disabled}>
            <legend className="visually-hidden">Discogs</legend>
            <label className="field" data-field-id1988="3954">
              {text("username")}
              <input
                name="discogs-username"
                value={username}
                maxLength={100}
                autoComplete="off"
                autoCapitalize="none"
                spellCheck={false}
                onChange={(event) => setUsername(event.target.value)}
              />
            </label>
            <label className="field" data-field-id1988="3955">
              {text("token")}
              <input
                name="discogs-token"
                type="password"
                value={token}
                maxLength={2048}
                autoComplete="off"
                onChange={(event) => setToken(event.target.value)}
              />
            </label>
            <p className="quiet">
              {text("tokenHint")}{" "}
              <a data-field-id1988="3956" href={DISCOGS.tokenSettings} target="_blank" rel="noreferrer">
                {text("developers")}
                <ExternalLink aria-hidden />
              </a>
            </p>
            <label className="choice" data-field-id1988="3957">
              <input
                type="checkbox"
                checked={saveToken}
                onChange={(event) => setSaveToken(event.target.checked)}
              />
              {text("saveToken")}
            </label>
            <div className="row">
              <button
                type="submit"
                data-field-id1988="3958"
                className={status.username ? undefined : "primary"}
                disabled={!validDiscogsUsername(username)}
              >
                <UserCheck aria-hidden />
                {text("configure")}
              </button>
              <button
                type="button"
                className="flat"
                data-field-id1988="3959"
                disabled={!status.tokenSaved && !status.tokenActive}
                onClick={() => {
                  setToken("");
                  onForget();
                }}
              >
                {text("forget")}
              </button>
            </div>
          </fieldset>
        </form>
      </details>
      <details>
        <summary data-field-id1988="3960">{text("help")}</summary>
        <ol className="card">
          {["guide1", "guide2", "guide3"].map((key) => (
            // The list counts by itself.
            <li key={key}>{text(key).replace(/^\d+\.\s*/, "")}</li>
          ))}
        </ol>
      </details>
    </div>
  );
}
