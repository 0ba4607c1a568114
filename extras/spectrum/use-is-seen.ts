import { type RefObject, useEffect, useState } from "react";
import { windowShown } from "../../ui/shell/base/window-shown";

/** Whether an element stands somewhere in a window that shows. Nobody draws for the others. */
export function useIsSeen(element: RefObject<Element | null>): boolean {
  const [isSeen, setSeen] = useState(false);
  useEffect(() => {
    const { current } = element;
    if (!current) return;
    const page = current.ownerDocument;
    let isInView = false;
    // Pop-ups are windows of their own.
    const isShown = () => !page.hidden && (page !== document || windowShown.get().shown);
    const tell = () => setSeen(isInView && isShown());
    const observer = new IntersectionObserver(([entry]) => {
      isInView = entry?.isIntersecting === true;
      tell();
    });
    observer.observe(current);
    page.addEventListener("visibilitychange", tell);
    const forget = windowShown.subscribe(tell);
    return () => {
      forget();
      observer.disconnect();
      page.removeEventListener("visibilitychange", tell);
    };
  }, [element]);
  return isSeen;
}
