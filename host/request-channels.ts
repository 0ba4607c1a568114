/** The channels that carry a request id and a JSON text: each request is answered with one event. */
import { type BridgeAnswer, isRequestId, REQUEST_CHANNELS, type RequestChannelName } from "../shared/bridge";
import { CodedError, errorCode, errorMessage } from "../shared/errors";
import { textPayload } from "./payloads";
import type { Host } from "./services";

type Failure = Omit<Extract<BridgeAnswer, { success: false }>, "requestId" | "success">;

/** What a failure tells the page. Cloud folder and Discogs never pass a service's own message on. */
const FAILURES: Readonly<Record<RequestChannelName, (error: unknown) => Failure>> = {
  music: (error) => ({
    error: errorMessage(error) || "Music request failed",
    code: errorCode(error) ?? "failed",
  }),
  paths: (error) => ({ error: errorMessage(error) || "Path request failed" }),
  radio: (error) => ({ code: errorCode(error) ?? "radio_unavailable" }),
  cover: (error) => ({ error: errorMessage(error) }),
  lan: (error) => ({ error: errorMessage(error), code: errorCode(error) }),
  update: (error) => ({ error: errorMessage(error) }),
  cloud: (error) => ({
    ...codeAndWait(error),
    error: "Der Ordnerzugriff ist fehlgeschlagen. Bitte die Verbindung und die Vorschau prüfen.",
  }),
  discogs: (error) => ({ ...codeAndWait(error), error: "Die Discogs-Abfrage ist fehlgeschlagen." }),
};

function codeAndWait(error: unknown): Failure {
  const seconds = (error as { retryAfterSeconds?: unknown } | null | undefined)?.retryAfterSeconds;
  return {
    code: errorCode(error)?.toLowerCase() ?? "failed",
    retryAfterSeconds: typeof seconds === "number" ? seconds : 0,
  };
}

/** A request with a malformed id gets no answer: the page's own time-out ends its wait. */
export async function answerRequest(
  { services, emit }: Host,
  name: RequestChannelName,
  id: unknown,
  json: unknown,
  parse: (json: string) => unknown,
): Promise<void> {
  const { answer, strictId, limit } = REQUEST_CHANNELS[name];
  if (!isRequestId(id, strictId)) return;
  try {
    const fields: unknown = parse(textPayload(json, limit));
    const service = services[name];
    if (!service) {
      throw new CodedError("unavailable", name === "music" ? "Music library unavailable" : "unavailable");
    }
    const result = await service.request(
      name === "music" ? { ...(fields as object), requestId1970: id } : fields,
    );
    emit(answer, { requestId: id, success: true, result });
  } catch (error) {
    emit(answer, { requestId: id, success: false, ...FAILURES[name](error) });
  }
}
