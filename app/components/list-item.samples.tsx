import Button from "./button";
import Heading from "./heading";
import ListItem from "./list-item";
import { avatarOf, type SampleSet, useNames } from "./samples";

const open = () => undefined;

function People() {
  const [first = "", second = "", third = "", fourth = "", fifth = ""] = useNames();
  return (
    <div className="list kit-column">
      <Heading
        title="研发中心"
        icon="chevron-down"
        onClick={open}
        nav={<Button className="small" icon="plus" data-hint="添加" />}
      />
      <ListItem avatar={avatarOf(first)} title={first} onClick={open} />
      <ListItem avatar={avatarOf(second)} title={second} onClick={open} className="hover" />
      <ListItem avatar={avatarOf(third)} title={third} onClick={open} className="primary-pale" />
      <ListItem avatar={avatarOf(fourth)} title={fourth} subtitle="在线" onClick={open} />
      <ListItem
        icon="account-outline"
        title={fifth}
        onClick={open}
        actions={<Button className="small" icon="dots-horizontal" data-hint="更多" />}
      />
    </div>
  );
}

export default {
  title: "List item",
  samples: { people: { title: "Rows under a heading", draw: () => <People /> } },
} satisfies SampleSet;
