import { centreOf, dragMouse } from "@tests/mouse";
import { draw, stage } from "@tests/stage";
import { useState } from "react";
import { flushSync } from "react-dom";
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import "@/style/index.css";
import SplitPane, { type SplitPaneProps } from "./split-pane";
import TabPane from "./tab-pane";
import Table from "./table";
import { Tabs } from "./tabs";

const find = (selector: string) => stage.querySelector<HTMLElement>(selector) as HTMLElement;

const frame = (name: string) => (
  <iframe id={name} title={name} srcDoc="" style={{ border: 0, width: "100%", height: "100%" }} />
);

async function drag(props: SplitPaneProps, x: number, y: number) {
  draw(
    <SplitPane {...props}>
      {frame("first")}
      {frame("second")}
    </SplitPane>,
  );
  const from = centreOf(find(".Resizer"));
  await dragMouse(from, { x: from.x + x / 2, y: from.y + y / 2 }, { x: from.x + x, y: from.y + y });
  const box = find(`#${props.primary ?? "first"}`).getBoundingClientRect();
  return props.split === "horizontal" ? box.height : box.width;
}

test.each<[string, SplitPaneProps, number, number, number]>([
  ["to the right", { defaultSize: 150, minSize: 90 }, 40, 0, 190],
  ["beyond its maximum size", { defaultSize: 150, maxSize: 200 }, 150, 0, 200],
  ["beyond its minimum size", { defaultSize: 150, minSize: 90 }, -140, 0, 90],
  ["up", { split: "horizontal", primary: "second", defaultSize: 100 }, 0, -30, 130],
  ["between limits that conflict", { minSize: 300, maxSize: 200 }, -50, 0, 300],
])("a separator is dragged %s, also over frames", async (_, props, x, y, size) => {
  expect(await drag(props, x, y)).toBe(size);
});

test("a separator moves with the arrow keys and when its value changes; a missing pane leaves its space to the other", async () => {
  const onChange = vi.fn();
  function Controlled() {
    const [size, setSize] = useState(100);
    return (
      <SplitPane size={size} onChange={(next) => setSize(Math.min(next, 105))}>
        <p>first</p>
        <p>second</p>
      </SplitPane>
    );
  }
  draw(<Controlled />);
  find(".Resizer").focus();
  await userEvent.keyboard("{ArrowRight}");
  expect(find("p").getBoundingClientRect().width).toBe(105);
  draw(
    <SplitPane onChange={onChange}>
      {null}
      <p>second</p>
    </SplitPane>,
  );
  expect(find("p").getBoundingClientRect().width).toBe(400);
  expect(stage.querySelector(".Resizer")).toBeNull();
});

test("tabs change by click and arrow key, and panes that should be kept stay mounted", async () => {
  const onPaneChange = vi.fn();
  const show = (props = {}) =>
    draw(
      <Tabs defaultActivePaneKey="a" onPaneChange={onPaneChange} {...props}>
        <TabPane key="a" label="A">
          <input aria-label="Field" />
        </TabPane>
        <TabPane key="b" label="B">
          {() => "content of b"}
        </TabPane>
      </Tabs>,
    );
  show({ cache: true });
  const field = find("input");
  find("[role=tab]").click();
  find("[role=tab]").focus();
  await userEvent.keyboard("{ArrowRight}");
  expect(onPaneChange.mock.calls).toEqual([["b", "a"]]);
  expect(find(".tab-pane.active").textContent).toBe("content of b");
  expect(find("input")).toBe(field);
  show();
  expect(stage.querySelector("input")).toBeNull();

  // With a controlled pane, other tabs can be clicked repeatedly.
  show({ activePaneKey: "a" });
  onPaneChange.mockClear();
  for (let press = 0; press < 2; press += 1) {
    flushSync(() => find("[role=tab][aria-selected=false]").click());
  }
  expect(onPaneChange.mock.calls).toEqual([
    ["b", "a"],
    ["b", "a"],
  ]);
});

test("a table marks the sorted column, shows placeholders, and reports clicks to the cell before the row", () => {
  const columns = ["name", "role", "last_seen"].map((dataIndex) => ({
    title: dataIndex,
    dataIndex,
    canSort: true,
  }));
  const icons = () =>
    [...stage.querySelectorAll("th .icon")].map(({ className }) => className.replace(/.*mdi-/, ""));
  draw(<Table columns={columns} loading sortedColumn="role_desc" />);
  expect(icons()).toEqual(["unfold-more-horizontal", "chevron-down", "unfold-more-horizontal"]);
  expect(stage.querySelectorAll("td .loading-holder-line")).toHaveLength(30);

  const calls: string[] = [];
  draw(
    <Table
      columns={columns}
      dataSource={[{ key: 1, name: "Ann", role: "admin" }]}
      onCell={{ onClick: (_event, row, column) => calls.push(`${row.name} ${column.dataIndex}`) }}
      onRow={{ onClick: (_event, row) => calls.push(row.name) }}
      onHeaderClick={(dataIndex) => calls.push(dataIndex)}
    />,
  );
  find("td:nth-child(2) > div").click();
  find("th button").click();
  expect(calls).toEqual(["Ann role", "Ann", "name"]);
  draw(<Table columns={columns} dataSource={[]} noDataElement="Nobody" />);
  expect(find("td[colspan='3']").textContent).toBe("Nobody");
});
