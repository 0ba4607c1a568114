import { CircleAlert } from "lucide-react";
import { useEffect, useState } from "react";
import type { AppInfo } from "../../shared/bridge";
import { readAppInfo } from "./bridge";
import "./program-page.css";

/** Shows which program this is, as its host tells it. */
export function ProgramPage() {
  const [info, setInfo] = useState(readAppInfo);

  useEffect(() => {
    const listening = new AbortController();
    const { signal } = listening;
    window.addEventListener("kf-native-ready", (event) => setInfo(event.detail), { signal });
    // Nothing on this page can get lost, so a close needs no question.
    window.addEventListener("kf-window-close", closeProgram, { signal });
    return () => listening.abort();
  }, []);

  return (
    <main className="program-page">
      <section className="card">
        <img src="klangfach.png" alt="" width={112} height={112} />
        <h1>Klangfach</h1>
        <p>Deine Sammlung und deine Musik an einem Platz</p>
        {info ? <ProgramFacts info={info} /> : <NoProgram />}
      </section>
    </main>
  );
}

function ProgramFacts({ info }: { info: AppInfo }) {
  return (
    <>
      <dl className="facts">
        <dt>Version</dt>
        <dd>{info.version}</dd>
        <dt>Ausgabe</dt>
        <dd>{info.displayVersion}</dd>
        <dt>Programmkennung</dt>
        <dd>{info.versionCode}</dd>
      </dl>
      <button type="button" className="primary" onClick={closeProgram}>
        Programm beenden
      </button>
    </>
  );
}

function NoProgram() {
  return (
    <p className="notice warning" role="alert">
      <CircleAlert aria-hidden />
      <span>Diese Seite gehört zum Programm Klangfach. Bitte öffne das Programm.</span>
    </p>
  );
}

function closeProgram(): void {
  window.KFNative?.closeApp?.();
}
