/** Connects the library with a music folder that is shared by a link. A saved link is never shown again. */
import { CircleAlert, CircleCheck, Link2 } from "lucide-react";
import { type FormEvent, useEffect, useState } from "react";
import { errorCode } from "../../../shared/errors";
import type { OwnedCloudStatus1990 } from "../../../shared/music";
import { LONGEST_SHARE_LINK } from "../../../shared/service-addresses";
import { privateOneDriveTexts2001 } from "../../../texts/music/onedrive-share";
import { keyedText } from "../../../texts/read";
import { requestMusic1500 } from "../request";
import { reveal } from "./reveal";

interface OneDriveShareProps {
  lang: string;
  disabled?: boolean;
  /** Another link was saved. */
  onChanged?(): void;
}

interface State {
  status?: OwnedCloudStatus1990;
  isEditing: boolean;
  link: string;
  isBusy: boolean;
  error: string;
  /** The last link that led to the folder, and whether that was empty. */
  tested?: { readonly link: string; readonly empty: boolean } | undefined;
  isSaved: boolean;
}

type Take = (answer: OwnedCloudStatus1990) => void;

const LISTING_LOOK_MS = 1000;
const NOT_CONFIGURED: OwnedCloudStatus1990 = { editable: true, configured: false, restartRequired: false };
const CLOSED = { isEditing: false, link: "", tested: undefined } as const;

/** The key of the text that tells a failure. */
export function oneDriveShareErrorText(code: string): string {
  if (code === "timeout") return "onedrive_unavailable";
  const isTold = /^(?:onedrive|source)_/.test(code) && privateOneDriveTexts2001.has(code);
  return isTold ? code : "failed";
}

export function PrivateOneDriveSettings2001({ disabled = false, lang, onChanged }: OneDriveShareProps) {
  const [state, setState] = useState<State>({ ...CLOSED, isBusy: false, error: "", isSaved: false });
  const change = (changes: Partial<State>) => setState((before) => ({ ...before, ...changes }));
  const text = (key: string, count?: number) => keyedText(privateOneDriveTexts2001, lang, key, { count });
  const { error, isBusy, isEditing, isSaved, status, tested } = state;
  const link = state.link.trim();

  useEffect(() => {
    let isGone = false;
    const show = (status: OwnedCloudStatus1990, error = "") => {
      if (!isGone) setState((before) => ({ ...before, status, error }));
    };
    requestMusic1500("privateSourceStatus2001").then(
      (status) => show(status, status.errorCode),
      (failure) => show(NOT_CONFIGURED, errorCode(failure) ?? "request"),
    );
    return () => {
      isGone = true;
    };
  }, []);

  const listed = status?.listed;
  const isListing = listed !== undefined;
  useEffect(() => {
    if (!isListing) return;
    // A large folder takes minutes, and its titles come all at once.
    const timer = setInterval(() => {
      requestMusic1500("privateSourceStatus2001").then(
        (status) => {
          const error = status.listed === undefined ? status.errorCode : undefined;
          setState((before) => ({ ...before, status, ...(error && { error, isSaved: false }) }));
        },
        () => undefined,
      );
    }, LISTING_LOOK_MS);
    return () => clearInterval(timer);
  }, [isListing]);

  async function ask(action: "privateSourceCheck3000" | "privateSourceSave2001", take: Take): Promise<void> {
    change({ isBusy: true, error: "" });
    try {
      const answer = await requestMusic1500(action, { link });
      if (answer.verified) take(answer);
      else change({ error: answer.errorCode ?? "onedrive_access", tested: undefined });
    } catch (failure) {
      change({ error: errorCode(failure) ?? "request", tested: undefined });
    } finally {
      change({ isBusy: false });
    }
  }

  function check(event: FormEvent): void {
    event.preventDefault();
    if (isBusy || link === "") return;
    change({ tested: undefined, isSaved: false });
    void ask("privateSourceCheck3000", ({ empty }) => change({ tested: { link, empty: empty === true } }));
  }

  function save(): void {
    void ask("privateSourceSave2001", (saved) => {
      // Its listing begins at once.
      change({ ...CLOSED, status: { listed: 0, ...saved }, isSaved: true });
      onChanged?.();
    });
  }

  if (!status?.editable) return null;
  const { configured, empty, verified } = status;
  const found = (isEmpty: boolean) => text(isEmpty ? "empty" : "proven");
  return (
    <form className="stack" onSubmit={check}>
      <fieldset
        className={isEditing ? "stack onedrive-share" : "onedrive-share source-group"}
        disabled={disabled || isBusy}
        aria-busy={isBusy}
      >
        <legend>{text("title")}</legend>
        <p>{text(configured ? "configured" : "missing")}</p>
        {(isEditing || !configured) && (
          <div className="onedrive-steps" hidden={!isEditing}>
            {/* A line for each step. */}
            <p>{text("instructions").replaceAll(". ", ".\n")}</p>
            <p className="quiet">{text("note")}</p>
          </div>
        )}
        {isEditing ? (
          <>
            <label className="field" data-field-id1988="3939">
              {text("link")}
              <input
                type="password"
                name="onedrive-share"
                // biome-ignore lint/a11y/noAutofocus: whoever opens the field wants to fill it
                autoFocus
                autoComplete="off"
                spellCheck={false}
                maxLength={LONGEST_SHARE_LINK}
                value={state.link}
                onChange={({ target }) => change({ link: target.value, tested: undefined, error: "" })}
              />
            </label>
            <div className="row">
              <button type="submit" data-field-id1988="3940" disabled={link === ""}>
                {text(isBusy ? "checking" : "check")}
              </button>
              <button
                type="button"
                className="primary"
                data-field-id1988="3941"
                disabled={tested === undefined || tested.link !== link}
                onClick={save}
              >
                {text("save")}
              </button>
              <button
                type="button"
                className="flat"
                data-field-id1988="3942"
                onClick={() => change({ ...CLOSED, error: "" })}
              >
                {text("cancel")}
              </button>
            </div>
          </>
        ) : (
          <div className="row">
            <button
              type="button"
              data-field-id1988="3943"
              onClick={() => change({ isEditing: true, error: "", isSaved: false })}
            >
              <Link2 aria-hidden />
              {text(configured ? "change" : "link")}
            </button>
          </div>
        )}
      </fieldset>
      {error && (
        <p ref={reveal} className="notice danger" role="alert">
          <CircleAlert aria-hidden />
          <span>{text(oneDriveShareErrorText(error))}</span>
        </p>
      )}
      {tested && <Good>{found(tested.empty)}</Good>}
      {isSaved && <Good>{text("saved")}</Good>}
      {isListing && (
        <p className="quiet" role="status">
          {text("listing", listed)}
        </p>
      )}
      {!isEditing && !isSaved && !error && configured && (
        <p className="quiet" role="status">
          {verified ? found(empty === true) : text("unproven")}
        </p>
      )}
    </form>
  );
}

function Good({ children }: { children: string }) {
  return (
    <p ref={reveal} className="notice good" role="status">
      <CircleCheck aria-hidden />
      <span>{children}</span>
    </p>
  );
}
