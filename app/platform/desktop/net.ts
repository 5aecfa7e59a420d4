import * as network from "@/platform/common/network";
import { downloadFileWithRequest } from "./download";
import { checkFileCache } from "./file-cache";
import { downloadFile, uploadFile } from "./user-transfer";

/** Requests, and transfers that know the account and its cache. */
export const net = {
  ...network,
  downloadFileWithRequest,
  downloadFile,
  uploadFile,
  checkFileCache,
};
