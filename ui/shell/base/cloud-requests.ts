/** The page's requests to the folder that a cloud client keeps in step with other computers. */
import type { CloudFileList, CloudFolderStatus, CloudPurpose } from "../../../shared/cloud-folder";
import { CodedError, errorMessage } from "../../../shared/errors";
import type { LongText } from "../../../shared/long-text";
import { hasRequestChannel, type RequestFailure, sendRequest } from "./bridge";

/** Its code tells screens what to say. */
export class CloudSyncError extends CodedError {
  constructor(message: string, code = "cloud") {
    super(code, message);
    this.name = "CloudSyncError";
  }
}

interface CloudOperations {
  status: { fields: object; answer: CloudFolderStatus };
  configure: {
    fields: Partial<Pick<CloudFolderStatus, "syncEnabled" | "backupEnabled" | "scope">>;
    answer: CloudFolderStatus;
  };
  selectFolder: { fields: object; answer: CloudFolderStatus };
  list: { fields: { purpose: CloudPurpose }; answer: CloudFileList };
  read: { fields: { purpose: CloudPurpose; name: string }; answer: { content: LongText } };
  write: {
    fields: { purpose: CloudPurpose; name: string; content: LongText; expectedFingerprint?: string };
    answer: { name: string; verified: boolean };
  };
}

/** Somebody looks for a folder, or makes one. */
const FOLDER_CHOICE_MS = 300_000;
const ANSWER_TIME_MS = 120_000;
let requests = 0;

export function cloudBridgeAvailable(): boolean {
  return hasRequestChannel("cloud");
}

export async function runCloudOperation<Op extends keyof CloudOperations>(
  op: Op,
  fields: CloudOperations[Op]["fields"] = {},
): Promise<CloudOperations[Op]["answer"]> {
  requests += 1;
  const answer = await sendRequest({
    channel: "cloud",
    id: `cloud-${crypto.randomUUID()}-${requests}`,
    fields: { ...fields, op },
    timeout: op === "selectFolder" ? FOLDER_CHOICE_MS : ANSWER_TIME_MS,
    toError,
  });
  return answer as CloudOperations[Op]["answer"];
}

function toError(failure: RequestFailure): Error {
  if (failure.reason === "unavailable") {
    return new CloudSyncError("Cloud access requires the installed application", "unavailable");
  }
  if (failure.reason === "answer") {
    const { error, code } = failure.answer;
    return new CloudSyncError(error || "Cloud operation failed", code);
  }
  if (failure.reason === "call") {
    return new CloudSyncError(errorMessage(failure.error) || "Native cloud operation failed");
  }
  return new CloudSyncError("Cloud operation timed out; refresh the preview before retrying", "timeout");
}

export function cloudStatus(): Promise<CloudFolderStatus> {
  return runCloudOperation("status");
}

export function configureCloud(changes: CloudOperations["configure"]["fields"]): Promise<CloudFolderStatus> {
  return runCloudOperation("configure", changes);
}
