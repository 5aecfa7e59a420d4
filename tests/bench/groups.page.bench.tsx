/*
 * Measures the time from the server's answer until the group table has laid out its rows, for
 * 5,000 groups against 50. The socket is mocked so that each request stays open until the test
 * answers it, which keeps the request itself out of the time. A round answers, waits for a button
 * with a height, then clicks reload and waits for the busy table, which readies the next round.
 */
import "@/platform/testing/bridge";
import { createRoot } from "react-dom/client";
import { test, vi } from "vitest";
import { enter } from "@/core/im/testing/account";
import { initLang, lang } from "@/core/lang";
import { socket } from "@/core/server/app-socket";
import { SocketMessage } from "@/core/server/socket-message";
import { setDebugLogLevel } from "@/utils/debug";
import { GroupManagement } from "@/views/exts/group-management";
import "@/style/index.css";
import { report, timeOf, undisturbed } from "./ratio";

setDebugLogLevel(0);

const ROUNDS = 40;

const createGroups = (count: number) =>
  Array.from({ length: count }, (_, place) => {
    const about = { id: place, gid: `g${place}`, name: `Group ${place}`, type: "group" };
    return { ...about, userCount: 9, groupOwner: 2, createdDate: 1_700_000_000, archiveDate: 0 };
  });

/** Like a server: divides the groups into pages if it is asked to. */
function reply(groups: ReturnType<typeof createGroups>, pager: unknown): SocketMessage | undefined {
  // Object() turns a missing pager into an empty object, so the defaults return all groups as page
  // 1. With pageID 2 and recPerPage 20, the slice runs from 20 to 40.
  const { pageID = 1, recPerPage = groups.length } = Object(pager);
  const data = groups.slice((pageID - 1) * recPerPage, pageID * recPerPage);
  return SocketMessage.receive({
    ...{ method: "chatsearch", data },
    pager: { pageID, recPerPage, recTotal: groups.length },
  });
}

/** Reloads the table, and returns the times from the server's replies until the rows are laid out. */
async function measure(count: number): Promise<number[]> {
  const groups = createGroups(count);
  let answer = (): void => {};
  // Each run of measure sets its own implementation, so the replies come from its own groups. The
  // promise stays pending, and answer is replaced with the function that settles the latest
  // request.
  vi.spyOn(socket, "sendAndListen").mockImplementation((value) => {
    const [, pager] = SocketMessage.create(value).params ?? [];
    return new Promise((resolve) => {
      answer = () => resolve(reply(groups, pager) as never);
    });
  });
  const holder = document.createElement("div");
  // A fixed size gives the table the same room in every run, whatever the size of the test page.
  holder.style.cssText = "width: 900px; height: 600px";
  document.body.append(holder);
  const root = createRoot(holder);
  root.render(<GroupManagement app={{ id: "group" }} />);
  const find = (selector: string) =>
    vi.waitFor(() => {
      const found = holder.querySelector<HTMLElement>(selector);
      if (!found) throw new Error(selector);
      return found;
    });
  const isDrawn = () =>
    new Promise<void>((resolve) => {
      const observer = new MutationObserver(() => {
        // Reading the rectangle forces the layout, so that work is within the measured time. A
        // missing button or a height of zero means waiting for the next mutation.
        if (!holder.querySelector("td button")?.getBoundingClientRect().height) return;
        observer.disconnect();
        resolve();
      });
      observer.observe(holder, { childList: true, subtree: true });
    });
  const times: number[] = [];
  await find("table[aria-busy=true]");
  for (let round = 0; round < ROUNDS; round++) {
    times.push(
      await timeOf(() => {
        // The observer must be in place before the answer, or the mutation that draws the rows
        // could go unseen.
        const drawn = isDrawn();
        answer();
        return drawn;
      }),
    );
    // The reload and the wait for the busy state lie outside timeOf. Without the wait, the next
    // round could answer before there is a new request.
    (await find(`[data-hint="${lang.string("ext.group.reload")}"]`)).click();
    await find("table[aria-busy=true]");
  }
  root.unmount();
  holder.remove();
  return times;
}

test("the groups of a large company", async () => {
  await initLang();
  const user = await enter();
  user.$set("admin", "super");
  const [small, large]: [number[], number[]] = [[], []];
  // The result is dropped: this run warms up the code, so that the first measured table doesn't
  // pay for it.
  await measure(50);
  // Small and large runs alternate, so a machine that slows down affects both. Three turns of 40
  // rounds give 120 times for each size.
  for (let turn = 0; turn < 3; turn++) {
    small.push(...(await measure(50)));
    large.push(...(await measure(5000)));
  }
  const ratio = undisturbed(large) / undisturbed(small);
  console.log(`${undisturbed(small).toFixed(1)} and ${undisturbed(large).toFixed(1)} ms`);
  report("from the server's answer to the table with 5,000 groups against 50", ratio, 1.2);
});
