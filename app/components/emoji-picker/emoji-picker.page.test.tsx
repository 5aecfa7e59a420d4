import { draw, stage } from "@tests/stage";
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import EmojiPicker from ".";
import "@/style/index.css";
import { loadEmoji } from "@/components/emoji";

test("a search covers all categories, and selecting a category ends it", async () => {
  await loadEmoji();
  const select = vi.fn();
  const categories = ["people", "food"].map((name) => ({ name, title: name, icon: "smile" }));
  draw(<EmojiPicker categories={categories} onSelect={select} searchHint="Search" />);
  const cells = () =>
    [...stage.querySelectorAll(".emoji-picker-list button")].map(({ ariaLabel }) => ariaLabel);
  expect(cells()[0]).toBe("grinning");
  const field = stage.querySelector("input") as HTMLInputElement;
  field.focus();
  await userEvent.keyboard("nothing like it");
  await expect.poll(() => stage.querySelector(".note")).not.toBeNull();
  await userEvent.keyboard("{Control>}a{/Control}pizza");
  await expect.poll(cells).toEqual(["pizza"]);
  await userEvent.keyboard("{Tab}{Tab}{Enter}");
  expect(select.mock.lastCall?.[0]).toMatchObject({ shortname: ":pizza:" });

  const [people] = stage.querySelectorAll<HTMLElement>("[role=tab]");
  people?.click();
  await expect.poll(() => cells()[0]).toBe("grinning");
  expect(field.value).toBe("");
});
