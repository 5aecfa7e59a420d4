import Button from "./button";
import Heading from "./heading";
import ListItem from "./list-item";
import { type SampleSet, useNames } from "./samples";

const open = () => undefined;

function People() {
  const [first = "", second = "", third = "", fourth = "", fifth = ""] = useNames();
  const avatar = (name: string) => ({
    className: "user-avatar -rounded-full",
    label: name.slice(0, 1),
    skin: name,
    size: 24,
  });
  return (
    <div className="list kit-column">
      <Heading
        title="研发中心"
        icon="chevron-down"
        onClick={open}
        nav={<Button className="small" icon="plus" data-hint="添加" />}
      />
      <ListItem avatar={avatar(first)} title={first} onClick={open} />
      <ListItem avatar={avatar(second)} title={second} onClick={open} className="hover" />
      <ListItem avatar={avatar(third)} title={third} onClick={open} className="primary-pale" />
      <ListItem avatar={avatar(fourth)} title={fourth} subtitle="在线" onClick={open} />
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
