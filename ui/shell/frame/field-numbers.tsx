import { useEffect } from "react";
import type { AppPreferences } from "../../../records/settings/preferences";
import { fieldSection } from "../root/field-numbers";
import { showFieldNumbers } from "../root/field-numbers-run";
import type { AppPageId } from "../root/navigation";
import "./field-numbers.css";

interface FieldNumbersProps {
  enabled: boolean;
  lang: AppPreferences["lang"];
  page: AppPageId;
  /** What the windows draw into that this page fills. */
  windows: Readonly<Record<string, HTMLElement>>;
}

/** Draws nothing itself: it marks the controls of the page and of its windows, whoever drew them. */
export function FieldNumbers1988({ enabled, lang, page, windows }: FieldNumbersProps) {
  useEffect(() => {
    if (!enabled) return;
    const pages = [document, ...Object.values(windows).map((content) => content.ownerDocument)];
    return showFieldNumbers({ language: lang, section: fieldSection(page), pages });
  }, [enabled, lang, page, windows]);
  return null;
}
