/** Requests to the host's end of an exchange over the local network, and to its program updates. */
import { CodedError, errorMessage } from "../../../shared/errors";
import { type RequestFailure, sendRequest } from "./bridge";

const ANSWER_TIMES_MS = { lan: 120_000, update: 300_000 } as const;
let requests = 0;

export function exchangeRequest(
  kind: keyof typeof ANSWER_TIMES_MS,
  op: string,
  fields: object = {},
): Promise<unknown> {
  requests += 1;
  return sendRequest({
    channel: kind,
    id: `${kind}1020-${crypto.randomUUID()}-${requests}`,
    fields: { ...fields, op },
    timeout: ANSWER_TIMES_MS[kind],
    toError,
  });
}

function toError(failure: RequestFailure): Error {
  if (failure.reason === "unavailable") return new Error("Native Funktion ist nicht verfügbar");
  if (failure.reason === "answer") {
    const { code, error = "" } = failure.answer;
    const message = error || "Vorgang fehlgeschlagen";
    return code ? new CodedError(code, message) : new Error(message);
  }
  if (failure.reason === "call") return new Error(errorMessage(failure.error) || "Vorgang fehlgeschlagen");
  return new CodedError("timeout", "Zeitüberschreitung. Vorgangstatus prüfen.");
}
