import { useState } from "react";
import Checkbox from "./checkbox";
import DynamicForm from "./dynamic-form";
import HotkeyInputControl from "./hotkey-input-control";
import InputControl from "./input-control";
import RadioGroup from "./radio-group";
import { type SampleSet, useNames } from "./samples";
import { SearchBox } from "./search-box";
import SearchControl from "./search-control";
import SelectBox from "./select-box";

const SPEAKERS = [
  { value: 0, label: "所有人可发言" },
  { value: 1, label: "仅管理员" },
  { value: 2, label: "不可用", disabled: true },
];

function Choices() {
  const [checked, setChecked] = useState(true);
  const [speakers, setSpeakers] = useState(0);
  return (
    <div>
      <Checkbox label="自动登录" />
      <Checkbox label="记住我" checked={checked} onChange={setChecked} />
      <Checkbox label="研发中心" indeterminate description="12/48" />
      <Checkbox label="不可用" disabled />
      <RadioGroup
        aria-label="谁可以发言"
        items={SPEAKERS}
        checked={speakers}
        onChange={(value) => setSpeakers(Number(value))}
      />
    </div>
  );
}

function Pickers() {
  const names = useNames();
  const [language, setLanguage] = useState("TypeScript");
  return (
    <div className="kit-column">
      <SelectBox
        value={language}
        options={["TypeScript", "Kotlin", "Rust"]}
        selectProps={{ "aria-label": "Language" }}
        onChange={setLanguage}
      />
      <SearchControl placeholder="搜索" defaultValue="固件" />
      <SearchBox
        placeholder="选择讨论组"
        options={names.map((label) => ({ label, value: label }))}
      />
    </div>
  );
}

export default {
  title: "Form",
  samples: {
    fields: {
      title: "Fields",
      draw: () => (
        <div className="kit-column">
          <InputControl placeholder="用户名/邮箱" />
          <InputControl label="群名称" defaultValue="8.2 发布协调" />
          <InputControl
            label="服务器"
            defaultValue="https://"
            className="has-error"
            helpText="URL 不合法"
          />
          <InputControl label="时长" defaultValue="30" addon="分钟" />
          <InputControl label="账号" defaultValue="lin.zhiyuan" disabled />
        </div>
      ),
    },
    choices: { title: "Choices", draw: () => <Choices /> },
    pickers: { title: "Pickers", draw: () => <Pickers /> },
    hotkey: {
      title: "Keyboard shortcut",
      draw: () => (
        <HotkeyInputControl
          label="截图"
          defaultValue="Ctrl+Alt+Z"
          onlyMotifyKeysText="不能仅设置修饰键"
        />
      ),
    },
    described: {
      title: "A form from a description",
      draw: () => (
        <DynamicForm
          inputProps={[
            { name: "reason", label: "事由", value: "外出", required: true },
            { name: "days", label: "天数", type: "number", value: "1", min: 1, addon: "天" },
          ]}
        />
      ),
    },
  },
} satisfies SampleSet;
