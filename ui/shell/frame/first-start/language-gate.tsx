/** Stands before the interface until page and host know the language: the host starts the music library only then. */
import { CircleAlert } from "lucide-react";
import { type ReactNode, useLayoutEffect, useState } from "react";
import type { Language } from "../../../../shared/languages";
import { firstLanguageTexts3000 } from "../../../../texts/first-language";
import { languageOptions } from "../../../../texts/languages";
import { keyedText } from "../../../../texts/read";
import { readAppInfo } from "../../base/bridge";
import { useUnaskedClose } from "../unasked-close";
import { type LanguageChoice3000, readLanguageChoice3000, saveLanguageChoice3000 } from "./language-choice";
import "./language-gate.css";

/** What came of the last try to start with a language. */
type Outcome = "none" | "not-saved" | "refused" | "released";

export function FirstLanguageGate3000({ children }: { children: ReactNode }) {
  const [choice] = useState(readChoice);
  const [language, setLanguage] = useState(choice.language);
  const [outcome, setOutcome] = useState<Outcome>("none");

  // Before the first paint, so that a known language starts the interface without a flash of this screen.
  useLayoutEffect(() => {
    if (choice.confirmed) setOutcome(startWith(choice.language, !choice.saved));
  }, [choice]);

  useUnaskedClose(outcome !== "released");

  if (outcome === "released") return children;
  const text = (key: string) => keyedText(firstLanguageTexts3000, language, key);
  const failed = outcome !== "none";
  const heading = text(choice.confirmed ? "starting" : "title");
  return (
    <main className="language-gate" lang={language} aria-busy={choice.confirmed && !failed}>
      <section className="card">
        <img src="/wappen-weiss.png" alt="" />
        <p>Klangfach</p>
        <h1>{heading}</h1>
        {choice.confirmed ? (
          !failed && <p role="status">{text("wait")}</p>
        ) : (
          <>
            <p className="quiet">{text("body")}</p>
            {/* biome-ignore lint/a11y/useSemanticElements: the heading names the group, a legend would repeat it */}
            <div role="group" aria-label={heading}>
              {languageOptions.map(({ code, label }) => (
                <button
                  type="button"
                  key={code}
                  lang={code}
                  aria-pressed={code === language}
                  onClick={() => {
                    setLanguage(code);
                    setOutcome("none");
                  }}
                >
                  {label}
                  {code === language && <span aria-hidden> ✓</span>}
                </button>
              ))}
            </div>
          </>
        )}
        {failed && (
          <p className="notice danger" role="alert">
            <CircleAlert aria-hidden />
            <span>{text(outcome === "refused" ? "startError" : "error")}</span>
          </p>
        )}
        {(failed || !choice.confirmed) && (
          <button
            type="button"
            className="primary"
            // biome-ignore lint/a11y/noAutofocus: most people only confirm the language that they are offered
            autoFocus
            onClick={() => setOutcome(startWith(language, !choice.saved))}
          >
            {text(choice.confirmed ? "retry" : "confirm")}
          </button>
        )}
      </section>
    </main>
  );
}

function readChoice(): LanguageChoice3000 {
  let bootstrap: ReturnType<typeof readAppInfo>;
  try {
    bootstrap = readAppInfo();
  } catch {
    // Without the host's word the user is asked.
  }
  return readLanguageChoice3000(bootstrap?.languageBootstrap, navigator.language);
}

function startWith(language: Language, save: boolean): Outcome {
  try {
    if (save) saveLanguageChoice3000(language);
  } catch {
    return "not-saved";
  }
  document.documentElement.lang = language;
  try {
    const confirm = window.KFNative?.confirmLanguage3000;
    return !confirm || confirm(language) === true ? "released" : "refused";
  } catch {
    return "refused";
  }
}
