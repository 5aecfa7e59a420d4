/*
 * Renders two radio buttons, for an existing and for a new category, with the matching field below
 * the chosen one. One state object holds the chosen type and the values of both fields, and
 * `resultOf` reduces it to the choice that counts. The parent can follow the choice through
 * `onCategoryChange` or read it on demand through the ref. The component itself saves nothing.
 */
import {
  type HTMLAttributes,
  type ReactNode,
  type Ref,
  useImperativeHandle,
  useState,
} from "react";
import InputControl from "@/components/input-control";
import RadioGroup from "@/components/radio-group";
import SelectBox from "@/components/select-box";
import type { Chat } from "@/core/im/chat";
import { isSystemCategory } from "@/core/im/im-chats";
import { classes } from "@/utils/html-helper";
import { isCategoryNameTaken, listOwnCategories } from "@/views/chats/own-categories";
import useLang from "@/views/common/use-lang";
import "./chat-add-category.css";

export type CategoryChoiceType = "modify" | "create";

export interface CategoryChoice {
  /** An existing or a new category. */
  readonly type: CategoryChoiceType;
  /** Empty for the default category. */
  readonly name: string;
}

/**
 * What a parent can read through the ref, without keeping a copy of the choice.
 */
export interface ChatAddCategoryHandle {
  readonly category: CategoryChoice;
  /**
   * Refers to the typed name, even while an existing category is chosen.
   */
  isNewNameExist(): boolean;
}

export interface ChatAddCategoryProps extends HTMLAttributes<HTMLDivElement> {
  chat: Chat;
  onCategoryChange?: (name: string, type: CategoryChoiceType) => void;
  ref?: Ref<ChatAddCategoryHandle>;
}

/**
 * Both values are kept side by side, so switching between the radio buttons loses neither the
 * picked category nor the typed name.
 */
interface ChoiceState {
  readonly type: CategoryChoiceType;
  readonly picked: string;
  readonly typed: string;
}

/**
 * With `picked` "Work" and `typed` "New", the name is "New" for "create" and "Work" for "modify".
 */
const resultOf = ({ type, picked, typed }: ChoiceState): CategoryChoice => ({
  type,
  name: type === "create" ? typed : picked,
});

/** Form for choosing an existing category for a chat, or creating one. */
export default function ChatAddCategory({
  chat,
  onCategoryChange,
  className,
  children,
  ref,
  ...rest
}: ChatAddCategoryProps) {
  const [lang] = useLang();
  // Read once, on the first render. The options and the mark for the current category stay the
  // same while the form is open, and a different chat needs a different `key`.
  const [{ categories, current }] = useState(() => ({
    categories: listOwnCategories(chat.isOne2One ? "contact" : "group"),
    current: chat.category ?? "",
  }));
  const hasCategories = categories.length > 0;
  // Without categories the form has to start with "create", because the other radio button is
  // disabled.
  const [choice, setChoice] = useState<ChoiceState>({
    type: hasCategories ? "modify" : "create",
    picked: current,
    typed: "",
  });
  const { type, picked, typed } = choice;
  const isTaken = isCategoryNameTaken(typed, categories);
  // There is no dependency list, so the handle is replaced after each render and gives the latest
  // choice.
  useImperativeHandle(ref, () => ({ category: resultOf(choice), isNewNameExist: () => isTaken }));

  // The new state is calculated before it is set, so that the callback reports the choice after
  // the change. `choice` itself still holds the old values here.
  const change = (changes: Partial<ChoiceState>): void => {
    const next = { ...choice, ...changes };
    setChoice(next);
    const { name, type: nextType } = resultOf(next);
    onCategoryChange?.(name, nextType);
  };
  const defaultText = lang.string("chats.menu.group.default");
  // The current category gets the mark for "current", even if it is the default one. Otherwise a
  // default category with a title of its own, say "Inbox", is shown with the default text in
  // brackets, so that it can still be recognized.
  const labelOf = (id: string, title: string): string => {
    if (id === current) return `${title} (${lang.string("chats.menu.group.current")})`;
    return id === "" && title !== defaultText ? `${title} (${defaultText})` : title;
  };
  const existing = lang.string("chats.menu.group.addExist");
  // The field exists only while its radio button is chosen, so `autoFocus` takes effect again
  // after each switch.
  const renderExisting = (isChosen: boolean): ReactNode =>
    isChosen && (
      <SelectBox
        value={picked}
        options={categories.map(({ id, title }) => ({ value: id, label: labelOf(id, title) }))}
        selectProps={{ autoFocus: true, "aria-label": existing }}
        onChange={(id) => change({ picked: id })}
      />
    );
  // A system name gets the error style, since `fileChat` refuses it. A name that is merely taken
  // shows the tip but can be submitted, which files the chat under that category.
  const renderNew = (isChosen: boolean): ReactNode =>
    isChosen && (
      <InputControl
        autoFocus
        label={false}
        className={classes({ "has-error": isSystemCategory(typed) })}
        placeholder={lang.string("chats.menu.group.createTip")}
        helpText={isTaken && lang.string("chats.menu.group.existsTip")}
        value={typed}
        onChange={(text) => change({ typed: text })}
      />
    );
  return (
    <div {...rest} className={classes("app-chat-add-category", className)}>
      {children}
      <RadioGroup
        name="chat-category"
        aria-label={lang.string("chats.menu.group.add")}
        checked={type}
        items={[
          {
            value: "modify",
            disabled: !hasCategories,
            label: hasCategories ? (
              existing
            ) : (
              <>
                {existing} (<small>{lang.string("chats.menu.group.noCategoryToAdd")}</small>)
              </>
            ),
            children: renderExisting,
          },
          {
            value: "create",
            label: lang.string("chats.menu.group.create"),
            children: renderNew,
          },
        ]}
        onChange={(value) => change({ type: value === "create" ? "create" : "modify" })}
      />
    </div>
  );
}
