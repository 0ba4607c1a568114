import { useStore } from "../base/store";
import { useRoot, useRootState } from "./context";

/** Whether work may begin that must not meet a running edit. What is edited lies in several stores. */
export function useNoEditRunning(): boolean {
  const { editor, imports, noEditRunning, releases } = useRoot();
  const isFree = useRootState(noEditRunning);
  useStore(editor.state, ({ record }) => record !== undefined);
  useStore(releases.state, ({ comparison }) => comparison !== undefined);
  useStore(imports.state, ({ preview }) => preview !== undefined);
  return isFree;
}
