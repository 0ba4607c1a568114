import { CodedError } from "./errors";

/** What the pages for two computers and for the phone tell apart, to say what helps. */
export type ExchangeFailure =
  | "other-collection"
  | "damaged"
  | "too-large"
  /** One medium holds what other devices would refuse. */
  | "unsound-medium"
  /** What comes would leave the computers no room for their next changes. */
  | "worn"
  | "no-network"
  | "session-over";

export const exchangeFailure = (code: ExchangeFailure, message: string) => new CodedError(code, message);
