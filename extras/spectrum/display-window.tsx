/** The page of the display window, which the host opens at an address of its own. */
import { useEffect, useState } from "react";
import { SPECTRUM_WINDOW_TITLES } from "../../shared/spectrum";
import { readWindowPreferences1605, showHeaderSettings } from "../../ui/shell/preferences/header-settings";
import { SpectrumPetStage2000 } from "../pet/stages";
import { AudioSpectrum1605 } from "./audio-spectrum";
import { connectSpectrumReceiver1605 } from "./receiver";
import { SpectrumHeader1950 } from "./spectrum-header";
import "./display-window.css";

export function isSpectrumWindow1605(): boolean {
  return new URLSearchParams(location.search).get("spectrum1605") === "1";
}

export function SpectrumWindowApp1605() {
  const [settings, setSettings] = useState(readWindowPreferences1605);
  const title = SPECTRUM_WINDOW_TITLES[settings.language];
  useEffect(() => {
    showHeaderSettings(settings);
    document.title = title;
  }, [settings, title]);
  useEffect(() => {
    const take = ({ detail }: WindowEventMap["kf-header-settings1950"]) => setSettings(detail);
    window.addEventListener("kf-header-settings1950", take);
    const stop = connectSpectrumReceiver1605();
    return () => {
      window.removeEventListener("kf-header-settings1950", take);
      stop();
    };
  }, []);
  return (
    <main className="spectrum-window">
      <SpectrumHeader1950 displayWindow advertisement={settings.advertisement} caption={title} />
      <AudioSpectrum1605 expanded lang={settings.language} caption={title} />
      <SpectrumPetStage2000 />
    </main>
  );
}
