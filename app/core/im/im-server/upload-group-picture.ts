import { getCurrentUser } from "@/core/profile";
import { createAuthorizedAddress } from "@/core/server/authorized-address";
import { postJSON } from "@/platform/common/http";
import { CodedError, Codes } from "@/utils/coded-error";
import { base64ToFile } from "@/utils/file-helper";
import { isRecord } from "@/utils/is-record";

/**
 * Uploads a picture to the company's web application.
 *
 * @param dataUrl the picture as a data URL
 * @returns the id of the picture, which can be used as a group's avatar
 */
export async function uploadGroupPicture(dataUrl: string): Promise<string | number> {
  const user = getCurrentUser();
  if (!user) throw new CodedError(Codes.USER_INVALID);
  const body = new FormData();
  body.append("imgFile", await base64ToFile(dataUrl, "avatar.png"));
  const reply = await postJSON(createAuthorizedAddress(user, "file", "uploadChatAvatar"), {
    body,
    credentials: "include",
    headers: { "X-Requested-With": "XMLHttpRequest" },
  });
  const id = isRecord(reply) ? reply.id : undefined;
  if (typeof id !== "string" && typeof id !== "number") throw new CodedError(Codes.HTTP_DATA_ERROR);
  return id;
}
