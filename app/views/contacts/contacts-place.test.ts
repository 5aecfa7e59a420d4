import { expect, test } from "vitest";
import { FIRST_PLACE, filterOf, follow } from "./contacts-place";

test("each tab keeps its last selection", () => {
  let place = FIRST_PLACE;
  const visit = (objectType?: string, filterType?: string) => {
    place = follow(place, { ...(objectType && { objectType }), ...(filterType && { filterType }) });
    return [place.objectType, filterOf(place)];
  };
  expect(visit()).toEqual(["members", "root"]);
  expect(visit("members", "12")).toEqual(["members", "12"]);
  expect(visit("groups")).toEqual(["groups", "joined"]);
  expect(visit("groups", "public")).toEqual(["groups", "public"]);
  expect(visit("members")).toEqual(["members", "12"]);
  expect(visit("groups")).toEqual(["groups", "public"]);
  expect(visit()).toEqual(["groups", "public"]);
  expect(visit("constructor")).toEqual(["constructor", "joined"]);
});
