/** Changes the whole collection, and stands still at a given request to the database, so that it can be killed there. */
import type { MediaRecord } from "../../../../records/record";
import type { CollectionTransactionRequest } from "../collection-transactions";
import { createPageStore } from "../page-store";
import { createStateDatabase } from "../state-database";

export interface StoppingTask {
  database: string;
  items: MediaRecord[];
  request: CollectionTransactionRequest;
  takeBack: boolean;
  /** How many requests are let through. */
  requests: number;
}

const NEVER_WRITTEN = { initial: 1, maximum: 1, shared: true };

addEventListener("message", async ({ data: task }: MessageEvent<StoppingTask>) => {
  const store = createPageStore({ state: createStateDatabase(task.database) });
  let count = 0;
  for (const name of ["get", "put", "delete"] as const) {
    const request = IDBObjectStore.prototype[name] as (...values: unknown[]) => IDBRequest;
    Object.assign(IDBObjectStore.prototype, {
      [name](this: IDBObjectStore, ...values: unknown[]) {
        if (count === task.requests) {
          postMessage("stopped");
          // The transaction stays open as long as this code doesn't return.
          Atomics.wait(new Int32Array(new WebAssembly.Memory(NEVER_WRITTEN).buffer), 0, 0);
        }
        count += 1;
        return request.apply(this, values);
      },
    });
  }
  const { journalId } = await store.applyCollectionTransaction(task.items, task.request);
  if (task.takeBack) await store.rollBackCollectionTransaction(journalId);
  postMessage(count);
});
