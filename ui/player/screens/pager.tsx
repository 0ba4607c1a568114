import { ChevronLeft, ChevronRight } from "lucide-react";

interface PagerProps {
  /** The page shown, from 0. */
  page: number;
  pages: number;
  onPage(page: number): void;
  /** The text of a key of the music texts. */
  t(key: string, parameters?: Readonly<Record<string, unknown>>): string;
  /** Field numbers of the two arrows. */
  ids?: readonly [back: number, forth: number];
  disabled?: boolean;
}

/** Nothing where one page holds it all. */
export function Pager({ disabled = false, ids, onPage, page, pages, t }: PagerProps) {
  if (pages <= 1) return null;
  return (
    <>
      <button
        type="button"
        className="icon"
        data-field-id1988={ids?.[0]}
        aria-label={t("previousPage")}
        disabled={disabled || page === 0}
        onClick={() => onPage(page - 1)}
      >
        <ChevronLeft aria-hidden />
      </button>
      <span>{t("page", { page: page + 1, pages })}</span>
      <button
        type="button"
        className="icon"
        data-field-id1988={ids?.[1]}
        aria-label={t("nextPage")}
        disabled={disabled || page >= pages - 1}
        onClick={() => onPage(page + 1)}
      >
        <ChevronRight aria-hidden />
      </button>
    </>
  );
}
