import { useLayoutEffect, useRef, useState } from "react";

/** The open tab of a page. Whoever comes back to the first one goes on where they were; the others begin at their top. */
export function useTab<Tab extends string>(first: Tab): [tab: Tab, openTab: (next: Tab) => void] {
  const [tab, setTab] = useState(first);
  const open = useRef(first);
  const place = useRef(0);
  useLayoutEffect(() => void window.scrollTo(0, tab === first ? place.current : 0), [tab, first]);
  return [
    tab,
    (next) => {
      if (open.current === first && next !== first) place.current = window.scrollY;
      open.current = next;
      setTab(next);
    },
  ];
}
