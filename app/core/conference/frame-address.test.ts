import { expect, test, vi } from "vitest";
import { createFrameAddress, getAvatarAddress } from "./frame-address";

const mia = { id: 1, displayName: "Mia & Co", avatar: "", conference: { domain: "meet.example" } };
const number = "123456789";

const readAbout = (address: string) =>
  Object.fromEntries(
    Array.from(new URLSearchParams(new URL(address).hash.slice(1)), ([name, value]) => [
      name,
      JSON.parse(value),
    ]),
  );

test("the address of the frame contains the room and the user", () => {
  const address = createFrameAddress(mia, { number, topic: '<b>"5&6"</b> = 100%' }, "zh-tw");
  expect(address).toMatch(/^https:\/\/meet\.example\/123456789\?lang=zhTW#/);
  expect(readAbout(address)).toEqual({
    jitsi_meet_external_api_id: 0,
    "config.subject": '<b>"5&6"</b> = 100%',
    "config.hideConferenceSubject": true,
    "config.disableProfile": true,
    "userInfo.displayName": "Mia & Co",
    "userInfo.email": "1@users.invalid",
  });
});

test("if the meeting has no topic, the conference page shows its own title", () => {
  const about = readAbout(createFrameAddress(mia, { number }, "en"));
  expect(about["config.hideConferenceSubject"]).toBe(false);
});

test.each([
  ["127.0.0.1:8080", "http://127.0.0.1:8080/"],
  ["localhost.example.com", "https://localhost.example.com/"],
])("%s is requested from %s", (domain, server) => {
  expect(createFrameAddress({ ...mia, conference: { domain } }, { number })).toContain(server);
});

test.each([
  ["https://krm.example/data/upload/u/1.png", "https://meet.example/krm_data_proxy/upload/u/1.png"],
  ["https://krm.example//other.example/1.png", "https://meet.example//other.example/1.png"],
  ["avatar/1.png", undefined],
  ["", undefined],
])("the profile picture %s is loaded from %s", (avatar, address) => {
  vi.spyOn(console, "warn").mockReturnValue();
  expect(getAvatarAddress({ ...mia, avatar })).toBe(address);
});
