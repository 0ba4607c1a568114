import { createContext, useContext } from "react";
import { useStore } from "../base/store";
import type { Root, RootState } from "./types";

export const RootContext = createContext<Root | undefined>(undefined);

export function useRoot(): Root {
  const root = useContext(RootContext);
  if (!root) throw new Error("This screen stands outside the root");
  return root;
}

/** A part of the shared state; the screen is drawn again only when that part changes. */
export function useRootState<Selected>(select: (state: RootState) => Selected): Selected {
  return useStore(useRoot().state, select);
}
