import {
  type HTMLAttributes,
  memo,
  type Ref,
  useCallback,
  useEffect,
  useId,
  useImperativeHandle,
  useMemo,
  useState,
} from "react";
import Checkbox from "@/components/checkbox";
import Icon from "@/components/icon";
import replaceable from "@/components/replaceable";
import SelectBox from "@/components/select-box";
import Spinner from "@/components/spinner";
import { type Chat, COMMITTERS_TYPES, type CommittersType } from "@/core/im/chat";
import { classes } from "@/utils/html-helper";
import MemberNameSpan from "@/views/common/member-name-span";
import ScrolledRows from "@/views/common/scrolled-rows";
import useLang from "@/views/common/use-lang";
import { type Committers, committersOf, startWhitelist } from "./speakers";
import useListedMembers from "./use-listed-members";
import "./chat-committers-setting.css";

export type { Committers } from "./speakers";

export interface ChatCommittersSettingHandle {
  getCommitters(): Committers;
}

export interface ChatCommittersSettingProps extends HTMLAttributes<HTMLDivElement> {
  chat: Chat;
  /** Called with true while nobody is selected, because such a choice can't be saved. */
  disableConfirmBtn?: ((isDisabled: boolean) => void) | undefined;
  ref?: Ref<ChatCommittersSettingHandle>;
}

const TYPES = [COMMITTERS_TYPES.all, COMMITTERS_TYPES.admins, COMMITTERS_TYPES.whitelist];

interface SpeakerProps {
  id: number;
  isTicked: boolean;
  onChange: (id: number, isTicked: boolean) => void;
}

const Speaker = memo(function Speaker({ id, isTicked, onChange }: SpeakerProps) {
  return (
    <Checkbox
      checked={isTicked}
      label={<MemberNameSpan memberID={id} />}
      onChange={(checked) => onChange(id, checked)}
    />
  );
});

function ChatCommittersSetting({
  chat,
  disableConfirmBtn,
  className,
  children,
  ref,
  ...rest
}: ChatCommittersSettingProps) {
  const [lang] = useLang();
  const tipID = useId();
  const [members, isLoading] = useListedMembers(chat);
  const [type, setType] = useState(chat.committersType);
  const [selected, setSelected] = useState<ReadonlySet<number>>();
  // Depends on the members, because those of large groups arrive later.
  const preselected = useMemo(() => startWhitelist(chat, members), [chat, members]);
  const whitelist = selected ?? preselected;
  useImperativeHandle(ref, () => ({ getCommitters: () => committersOf(type, whitelist) }));

  const isListed = type === COMMITTERS_TYPES.whitelist;
  const isNobody = isListed && whitelist.size === 0;
  useEffect(() => disableConfirmBtn?.(isNobody), [disableConfirmBtn, isNobody]);

  const adminsCount = useMemo(
    () => members.filter((member) => chat.isAdmin(member)).length,
    [chat, members],
  );
  // The chat of all colleagues only lists those whom this client knows.
  const counts: Partial<Record<CommittersType, number>> = chat.isSystem
    ? { whitelist: whitelist.size }
    : { all: members.length, admins: adminsCount, whitelist: whitelist.size };
  const countOf = (value: CommittersType): string =>
    members.length === 0 || counts[value] === undefined ? "" : `(${counts[value]})`;
  const tick = useCallback(
    (id: number, isTicked: boolean): void => {
      setSelected((before) => {
        const after = new Set(before ?? preselected);
        if (isTicked) after.add(id);
        else after.delete(id);
        return after;
      });
    },
    [preselected],
  );
  return (
    <div {...rest} className={classes("app-chat-committers", className)}>
      <p id={tipID}>
        <Icon name="information-outline" />
        {"\u00a0 "}
        {lang.string("chat.committers.committersSettingTip")}
      </p>
      <SelectBox
        value={type}
        options={TYPES.map((value) => ({
          value,
          label: `${lang.string(`chat.committers.type.${value}`)}${countOf(value)}`,
        }))}
        selectProps={{ "aria-labelledby": tipID }}
        onChange={(value) => setType(TYPES.find((name) => name === value) ?? type)}
      />
      {isListed && (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a grid that scrolls
        <div
          role="group"
          aria-label={lang.string("chat.committers.type.whitelist")}
          className="app-chat-speakers"
        >
          <ScrolledRows
            items={members}
            itemRender={({ id }) => (
              <Speaker key={id} id={id} isTicked={whitelist.has(id)} onChange={tick} />
            )}
          />
          {isLoading && <Spinner />}
          {!isLoading && members.length === 0 && (
            <div className="muted">{lang.error("COMMON_ERROR")}</div>
          )}
        </div>
      )}
      {children}
    </div>
  );
}

export default replaceable("views/chats/ChatCommittersSetting", ChatCommittersSetting);
