/** Links to the manuals, which the host opens outside this page. */
import { type ReactNode, useState } from "react";
import { readAppInfo } from "../base/bridge";
import "./manual-links.css";

/** What the running program calls itself; its manuals bear that name. */
export function useRelease(): string {
  const [release] = useState(() => readAppInfo()?.displayVersion ?? "");
  return release;
}

interface ManualLinkProps {
  /** Without the language, which ends each name. */
  name: string;
  type: "html" | "pdf";
  lang: string;
  id: number;
  itemKey?: string;
  className?: string;
  children: ReactNode;
}

export function ManualLink({ children, className, id, itemKey, lang, name, type }: ManualLinkProps) {
  return (
    <a
      href={`/manuals/${name}-${lang.toUpperCase()}.${type}`}
      target="_blank"
      className={className}
      rel="noreferrer"
      data-field-id1988={id}
      data-field-key1988={itemKey}
    >
      {children}
    </a>
  );
}

interface ReleaseManualsProps {
  lang: string;
  id: number;
  labels: Readonly<Record<"Flyer" | "Funktionen" | "Update", string>>;
}

/** Each as a page to read and as a PDF to keep. */
export function ReleaseManuals({ id, labels, lang }: ReleaseManualsProps) {
  const release = useRelease();
  return (
    <ul className="release-manuals">
      {Object.entries(labels).flatMap(([manual, label]) =>
        (["html", "pdf"] as const).map((type) => (
          <li key={manual + type}>
            <ManualLink id={id} itemKey={manual + type} lang={lang} name={`${release}-${manual}`} type={type}>
              {label} · {type.toUpperCase()}
            </ManualLink>
          </li>
        )),
      )}
    </ul>
  );
}
