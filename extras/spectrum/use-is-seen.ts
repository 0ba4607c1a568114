import { type RefObject, useEffect, useState } from "react";

/** Whether an element stands somewhere in a window that shows. Nobody draws for the others. */
export function useIsSeen(element: RefObject<Element | null>): boolean {
  const [isSeen, setSeen] = useState(false);
  useEffect(() => {
    const { current } = element;
    if (!current) return;
    const page = current.ownerDocument;
    let isInView = false;
    const tell = () => setSeen(isInView && !page.hidden);
    const observer = new IntersectionObserver(([entry]) => {
      isInView = entry?.isIntersecting === true;
      tell();
    });
    observer.observe(current);
    page.addEventListener("visibilitychange", tell);
    return () => {
      observer.disconnect();
      page.removeEventListener("visibilitychange", tell);
    };
  }, [element]);
  return isSeen;
}
