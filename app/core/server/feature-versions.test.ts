import "@/platform/testing/bridge";
import { expect, test } from "vitest";
import { computeVersionSupport, type Feature } from "./feature-versions";

test.each<[string, number | undefined, Feature, Feature]>([
  ["6.0.beta", undefined, "chatSetConfig", "collaboraEditing"],
  ["6.5", 100, "chatGroupAvatar", "chatArchive"],
  ["7.2.beta", undefined, "detachedConference", "conferenceAppAndAppointment"],
  ["99.9.9", 0, "jitsiConference", "fileServer"],
])("a server of version %s with a size limit of %s", (serverVersion, uploadFileSize, on, off) => {
  const features = computeVersionSupport({ serverVersion, uploadFileSize });
  expect([features[on], features[off]]).toEqual([true, false]);
});
