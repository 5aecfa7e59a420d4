import "@/platform/testing/bridge";
import { draw, stage } from "@tests/stage";
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { socket } from "@/core/server/app-socket";
import TodoEditor from "./todo-editor";

test("a to-do isn't saved while a time is incomplete", async () => {
  const send = vi.spyOn(socket, "sendAndListen").mockResolvedValue({ id: 1 });
  draw(<TodoEditor defaultTodo={{ name: "Call back" }} />);
  stage.querySelector<HTMLElement>('[type="time"]')?.focus();
  await userEvent.keyboard("09");
  stage.querySelector<HTMLElement>("button.primary")?.click();
  await vi.waitFor(() => expect(stage.querySelector(".has-error [type='time']")).not.toBeNull());
  expect(send).not.toHaveBeenCalled();
});

test.each([
  ["vi", "03012027"],
  ["zh-cn", "2027/01/03"],
])("a date is typed as the chosen language writes it: %s", async (name, typed) => {
  document.documentElement.lang = name;
  draw(<TodoEditor />);
  const date = stage.querySelector<HTMLInputElement>('[type="date"]');
  date?.focus();
  await userEvent.keyboard(typed);
  expect(date?.value).toBe("2027-01-03");
});
