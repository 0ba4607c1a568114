/*
 * Shows the guest's switch and turns clicks into a mode. A pointer click waits for a possible
 * second one; if none comes, toggle() changes between off and normal, and if one does, the mode
 * becomes often. The timer lives in a ref, and so do the newest props, because it may fire after a
 * later render.
 */
import { useEffect, useRef } from "react";
import type { VisitMode } from "../../records/settings/preferences";
import type { Language } from "../../shared/languages";
import { petTexts2000 } from "../../texts/appearance";
import { keyedText } from "../../texts/read";
import type { PetVisits } from "./visits";
import "./pet-switch.css";

/** So long a click waits for a second one. */
const DOUBLE_CLICK_MS = 360;

interface PetSwitchProps {
  mode: VisitMode;
  change: PetVisits["chooseMode"];
  lang: Language;
}

/** One click lets the guest in or sends it away, two let it come more often. */
export function PetSwitch2000({ change, lang, mode }: PetSwitchProps) {
  const text = (key: string) => keyedText(petTexts2000, lang, key);
  const waiting = useRef<number>(undefined);
  const isOn = mode !== "off";
  const state = text(isOn ? "on" : "off");
  const latest = useRef({ change, isOn });
  // Runs after every render, so a waiting toggle() uses the current mode and callback.
  useEffect(() => {
    latest.current = { change, isOn };
  });
  // A switch that has left the page no longer changes the mode.
  useEffect(() => () => window.clearTimeout(waiting.current), []);

  function toggle(): void {
    // Empty means that no click waits. Otherwise the next click would count as a second one.
    waiting.current = undefined;
    const now = latest.current;
    if (now.isOn) now.change("off");
    else now.change("normal", true);
  }

  return (
    <div className="pet-switch">
      <PetFace />
      <span aria-hidden className="quiet">
        {text("name")}
      </span>
      <button
        type="button"
        aria-pressed={isOn}
        aria-label={`${text("name")} · ${state}`}
        data-help1602={text(mode === "often" ? "often" : "normal")}
        data-field-id1988="3840"
        onClick={({ detail }) => {
          const isSecond = waiting.current !== undefined;
          window.clearTimeout(waiting.current);
          // Keys click without a pointer, and nobody presses one twice for something else.
          if (detail === 0) {
            toggle();
          } else if (isSecond) {
            waiting.current = undefined;
            change("often", !isOn);
          } else {
            waiting.current = window.setTimeout(toggle, DOUBLE_CLICK_MS);
          }
        }}
      >
        {state}
      </button>
    </div>
  );
}

export const PetFace = () => <img className="pet-face" src="/effects/pet-face2000.webp" alt="" />;
