import { useState } from "react";
import GroupList from "./group-list";
import GrowingList from "./growing-list";
import ListItem from "./list-item";
import Pager from "./pager";
import { type SampleSet, useNames } from "./samples";

const open = () => undefined;

function Departments() {
  const names = useNames();
  const person = (index: number) => ({
    id: index,
    icon: "account-outline",
    title: names[index % names.length],
    onClick: open,
  });
  const people = (count: number) => Array.from({ length: count }, (_, index) => person(index));
  const list = [
    { id: 1, title: "研发中心", list: [{ id: 2, title: "客户端", list: people(3) }, ...people(2)] },
    { id: 3, title: "市场部", list: people(24) },
    { id: 4, title: "行政部", expand: false, list: people(4) },
  ];
  return (
    <GroupList
      group={{ root: true, list }}
      hideEmptyGroup={false}
      startPageSize={4}
      showMoreText="还有 {0} 项…"
    />
  );
}

function Files() {
  return (
    <GrowingList
      count={50}
      startPageSize={4}
      morePageSize={10}
      loadMoreText="{loadedCount} / {totalCount}"
      itemRender={(index) => (
        <ListItem icon="file-outline" title={`发布清单 ${index + 1}.xlsx`} onClick={open} />
      )}
    />
  );
}

function Pages({ reversed = false }) {
  const [page, setPage] = useState(2);
  return (
    <Pager
      page={page}
      recTotal={195}
      pageRecCount={20}
      reversed={reversed}
      onPageChange={setPage}
    />
  );
}

export default {
  title: "Grouped lists and pager",
  samples: {
    groups: { title: "Groups", draw: () => <Departments /> },
    growing: { title: "A list that grows", draw: () => <Files /> },
    pager: {
      title: "Pager",
      draw: () => (
        <div className="kit-column">
          <Pages />
          <Pages reversed />
          <Pager recTotal={45} />
        </div>
      ),
    },
  },
} satisfies SampleSet;
