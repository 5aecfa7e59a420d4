import { useState } from "react";
import { type SampleSet, useNames } from "./samples";
import SplitPane from "./split-pane";
import TabPane from "./tab-pane";
import Table, { SortDirection } from "./table";
import { Tabs } from "./tabs";

const box = { position: "relative", height: "9rem" } as const;
const note = (text: string) => <div className="note">{text}</div>;

function People() {
  const names = useNames();
  const [sorted, setSorted] = useState("title_asc");
  const isDescending = sorted.endsWith(SortDirection.desc);
  const rows = names.map((title, key) => ({ key, title, count: (key * 7) % 10 }));
  const field = sorted.startsWith("count") ? "count" : "title";
  const order = (a: (typeof rows)[0], b: (typeof rows)[0]) =>
    String(a[field]).localeCompare(String(b[field])) * (isDescending ? -1 : 1);
  return (
    <Table
      columns={[
        { title: "member.profile.realname", dataIndex: "title", canSort: true },
        { title: "common.time.day", dataIndex: "count", canSort: true, align: "right" },
      ]}
      dataSource={rows.sort(order)}
      sortedColumn={sorted}
      onHeaderClick={(field) =>
        setSorted(`${field}_${sorted === `${field}_asc` ? SortDirection.desc : SortDirection.asc}`)
      }
      onRow={{ onClick: () => undefined }}
    />
  );
}

const COLUMNS = ["member.profile.realname", "common.time.day"].map((title) => ({
  title,
  dataIndex: title,
}));

export default {
  title: "Panes, tabs and table",
  samples: {
    panes: {
      title: "Panes with a seam",
      draw: () => (
        <div style={box}>
          <SplitPane minSize={60} maxSize={200} defaultSize={100}>
            {note("会话")}
            <SplitPane split="horizontal" primary="second" minSize={40} maxSize={120}>
              {note("消息")}
              {note("发送框")}
            </SplitPane>
          </SplitPane>
        </div>
      ),
    },
    tabs: {
      title: "Tabs",
      draw: () => (
        <Tabs defaultActivePaneKey="members">
          <TabPane key="members" label="成员">
            {note("14 位成员")}
          </TabPane>
          <TabPane key="files" label="文件">
            {() => note("还没有文件")}
          </TabPane>
          <TabPane key="pictures" label="图片">
            {note("还没有图片")}
          </TabPane>
        </Tabs>
      ),
    },
    table: { title: "Table", draw: () => <People /> },
    loading: {
      title: "Table, loading",
      draw: () => <Table columns={COLUMNS} loading defaultRows={3} />,
    },
    empty: {
      title: "Table without rows",
      draw: () => <Table columns={COLUMNS} dataSource={[]} noDataElement="没有找到成员" />,
    },
  },
} satisfies SampleSet;
