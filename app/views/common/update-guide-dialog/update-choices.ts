import type { UpdaterStatus } from "@/core/updater";
import type { LangKey } from "@/lang/zh-cn";

const BY_STATUS = {
  ready: {
    always: ["update.updateNow"],
    optional: ["update.notifyMeNextTime", "update.skipThisVersion"],
  },
  downloading: { always: [], optional: ["update.closeAndDownloadInBackground"] },
  downloaded: { always: ["update.restartToCompleteUpdate"], optional: ["common.close"] },
  downloadFail: { always: ["update.retryUpdate"], optional: ["common.close"] },
} as const satisfies Record<
  UpdaterStatus["status"],
  Record<"always" | "optional", readonly LangKey[]>
>;

type Choices = (typeof BY_STATUS)[UpdaterStatus["status"]];
export type UpdateChoice = Choices["always" | "optional"][number];

/** Returns the available actions for an update. Required updates can't be postponed. */
export function listUpdateChoices({
  status = "ready",
  needUpdateForce,
}: Partial<UpdaterStatus>): readonly UpdateChoice[] {
  const { always, optional } = BY_STATUS[status];
  return needUpdateForce ? always : [...always, ...optional];
}
