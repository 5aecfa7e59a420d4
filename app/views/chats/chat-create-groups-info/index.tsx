import { useId, useState } from "react";
import Button from "@/components/button";
import InputControl from "@/components/input-control";
import RadioGroup from "@/components/radio-group";
import SelectBox from "@/components/select-box";
import platform from "@/platform";
import { listOwnCategories } from "@/views/chats/own-categories";
import useLang from "@/views/common/use-lang";
import "./chat-create-groups-info.css";

export interface GroupData {
  readonly name: string;
  readonly public: boolean;
}

export interface GroupExtras {
  /** Id of the category. Empty for the default category. */
  readonly category: string;
}

export interface ChatCreateGroupsInfoProps {
  /** Called without data if the user cancels. */
  onRequestClose: (groupData?: GroupData, extras?: GroupExtras) => void;
}

const LONGEST_NAME = 16;

function readCategories(): readonly { readonly id: string; readonly title: string }[] {
  const categories = listOwnCategories();
  const hasDefault = categories.some(({ id }) => id === "");
  return hasDefault ? categories : [{ id: "", title: "" }, ...categories];
}

export function ChatCreateGroupsInfo({ onRequestClose }: ChatCreateGroupsInfoProps) {
  const [lang] = useLang();
  const id = useId();
  const [categories] = useState(readCategories);
  const [name, setName] = useState("");
  const [category, setCategory] = useState("");
  const [visibility, setVisibility] = useState("private");
  const isNamed = name.trim() !== "";
  const submit = (): void => {
    if (isNamed) onRequestClose({ name, public: visibility === "public" }, { category });
  };
  const buttons = [
    <Button
      key="start"
      type="submit"
      className="primary"
      disabled={!isNamed}
      label={lang.string("chat.group.start")}
    />,
    <Button
      key="cancel"
      className="x-outline"
      label={lang.string("common.cancel")}
      onClick={() => onRequestClose()}
    />,
  ];
  return (
    <form
      className="chat-create-groups-info"
      onSubmit={(event) => {
        event.preventDefault();
        submit();
      }}
    >
      <section>
        <strong id={`${id}name`}>{lang.string("chat.group.name")}</strong>
        <InputControl
          autoFocus
          label={false}
          inputProps={{ maxLength: LONGEST_NAME, "aria-labelledby": `${id}name` }}
          onChange={setName}
        />
        <small className="muted">{lang.string("chat.group.limited")}</small>
      </section>
      <section>
        <strong id={`${id}category`}>{lang.string("chats.menu.group.add")}</strong>
        <SelectBox
          value={category}
          options={categories.map((entry) => ({
            value: entry.id,
            label: entry.id === "" ? lang.string("chats.menu.group.default") : entry.title,
          }))}
          selectProps={{ "aria-labelledby": `${id}category` }}
          onChange={setCategory}
        />
      </section>
      <section>
        <strong id={`${id}visibility`}>{lang.string("chat.group.visibility")}</strong>
        <RadioGroup
          name="visibility"
          aria-labelledby={`${id}visibility`}
          checked={visibility}
          items={[
            { value: "private", label: lang.string("chat.group.groupsVisual") },
            { value: "public", label: lang.string("chat.group.publicVisual") },
          ]}
          onChange={setVisibility}
        />
      </section>
      <footer className="toolbar">{platform.env.isOSX ? buttons.reverse() : buttons}</footer>
    </form>
  );
}

export default ChatCreateGroupsInfo;
