import * as network from "@/platform/common/network";
import { downloadFileWithRequest } from "./download";
import { checkFileCache } from "./file-cache";
import { saveReceivedFile } from "./received-file";
import { downloadFile, uploadFile } from "./user-transfer";

/** All network operations, including transfers that use the account's file cache. */
export const net = {
  ...network,
  downloadFileWithRequest,
  downloadFile,
  uploadFile,
  checkFileCache,
  saveReceivedFile,
};
