/*
 * Shows the release that useRelease gives and a note on what is stored offline, translated through
 * the root.
 */
import { useRoot } from "../root/context";
import { useRelease } from "./manual-links";

export function AboutPage() {
  const { translateText } = useRoot();
  return (
    <>
      <h2>{translateText("Über Klangfach")}</h2>
      <section className="card">
        <p>
          <strong>Version: {useRelease()}</strong>
        </p>
        <p className="quiet">
          {translateText("Sammlung, Stellplätze und heruntergeladene Liedlisten sind offline gespeichert.")}
        </p>
      </section>
    </>
  );
}
