/*
 * Draws the crest with two buttons that open its dialog, and a note for whoever rests on it.
 * Pointer and focus events on the wrapper start or stop one timer, and when it runs out the note
 * shows. Opening sets crestDialog in the root's state, which also keeps the note hidden while the
 * dialog is open.
 */
import { Info } from "lucide-react";
import { useEffect, useId, useRef, useState } from "react";
import { crestTexts } from "../../../texts/menu";
import { isLightTheme } from "../base/theme/themes";
import { useRoot, useRootState } from "../root/context";
import "./crest-badge.css";

const REST_MS = 2000;
const MAKER = "Velquor-Software";

/** The maker's coat of arms. Whoever rests on it learns whose it is; a click tells more. */
export function CrestBadge() {
  const { translateText, state } = useRoot();
  const isLight = useRootState(({ preferences }) => isLightTheme(preferences.theme));
  const isOpen = useRootState(({ crestDialog }) => crestDialog);
  const [isResting, setResting] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const noteId = useId();
  // Without this, a timer still running at unmount would set state on a component that is gone.
  useEffect(() => () => clearTimeout(timer.current), []);

  function leave(): void {
    clearTimeout(timer.current);
    setResting(false);
  }

  // Clears the old timer first, because pointer and focus can both arrive, as with a click. The
  // wait then starts anew, and no second timer is left that leave() could no longer reach.
  function rest(): void {
    leave();
    timer.current = setTimeout(() => setResting(true), REST_MS);
  }

  function open(): void {
    leave();
    state.set({ crestDialog: true });
  }

  // Also decides on aria-describedby, so the button never points to a note that isn't drawn.
  const hasNote = isResting && !isOpen;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only hears that something inside is looked at
    <div className="crest-badge" onPointerEnter={rest} onPointerLeave={leave} onFocus={rest} onBlur={leave}>
      <button
        type="button"
        className="bare"
        data-field-id1988="3280"
        aria-label={`${MAKER} · ${translateText("Wappen-Info öffnen")}`}
        aria-describedby={hasNote ? noteId : undefined}
        onClick={open}
      >
        <img
          src={isLight ? "/wappen.png" : "/wappen-weiss.png"}
          alt={MAKER}
          draggable={false}
          onContextMenu={(event) => event.preventDefault()}
        />
        <span>{MAKER}</span>
      </button>
      <button type="button" data-field-id1988="3281" onClick={open}>
        <Info aria-hidden />
        {translateText("Wappen-Info")}
      </button>
      {hasNote && (
        <p id={noteId} role="tooltip">
          {translateText(crestTexts.rights)}
          <br />
          {translateText(crestTexts.use)}
        </p>
      )}
    </div>
  );
}
