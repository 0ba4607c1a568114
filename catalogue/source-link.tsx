import { ExternalLink } from "lucide-react";
import { useRoot } from "../ui/shell/root/context";
import "./source-link.css";

interface SourceLinkProps {
  number: number;
  /** From outside; only a web address becomes a link. */
  url: string;
  /** Stands among buttons, and not in a line of text. */
  button?: boolean;
}

/** Leads to the page that a picture or a detail came from, in the browser. */
export function SourceLink({ number, url, button = false }: SourceLinkProps) {
  const { translateText } = useRoot();
  if (!/^https:\/\//i.test(url)) return null;
  return (
    <a
      className={button ? "button flat" : "source-link"}
      href={url}
      target="_blank"
      rel="noreferrer"
      data-field-id1988={number}
    >
      {button && <ExternalLink aria-hidden />}
      {translateText("Quelle öffnen")}
      {!button && <ExternalLink aria-hidden />}
    </a>
  );
}
