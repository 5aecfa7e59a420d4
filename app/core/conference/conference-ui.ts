/** Commands for meetings, and menu items for meetings and members. */
import { displayHide } from "@/components/display";
import { showConfirm } from "@/components/modal";
import { type CommandContext, registerCommand } from "@/core/commander";
import { addContextMenuCreator, type MenuContext } from "@/core/context-menu";
import { dialogs } from "@/core/dialogs";
import { events } from "@/core/events";
import { toIds } from "@/core/im/chat";
import { getOne2OneChatGid } from "@/core/im/chat-helper";
import { findMember, type MenuEntries } from "@/core/im/im-ui/menu-helper";
import { lang } from "@/core/lang";
import { getCurrentUser, isCurrentUser } from "@/core/profile";
import { perform } from "@/core/server/perform";
import platform from "@/platform";
import { isRecord } from "@/utils/is-record";
import { type Conference, ConferenceType } from "./conference";
import {
  cancelScheduledConference,
  createJitsiConference,
  hideConference,
  ignoreConference,
  inviteConference,
} from "./conference-api";
import { canUseConference, openConferenceWindow } from "./conference-helper";

export const CONFERENCE_DETAIL_DIALOG_ID = "CONFERENCE_DETAIL_DIALOG";

declare module "@/core/events" {
  interface EventMap {
    /** The list of meetings is out of date. */
    "conference.app.grid.update": [];
  }
}

declare module "@/core/commander" {
  interface CommandMap {
    inviteConference: [number?: string, memberIds?: readonly number[] | string];
    ignoreConference: [number?: string];
    showShareConferenceDialog: [number: string];
    openConferenceWindow: [];
    openMainWindow: [];
  }
}

/**
 * Number of seconds before the start in which a meeting can't be changed, because participants may
 * already be joining.
 */
const LAST_CHANGE = 40;

/** Command lines can also pass the number in the options. */
function numberOf({ options }: CommandContext, given: unknown): string {
  return String(given || (isRecord(options) ? options.cgid : "") || "");
}

function registerCommands(): void {
  registerCommand("inviteConference", (context, number, memberIds) =>
    inviteConference(numberOf(context, number), toIds(memberIds)),
  );
  registerCommand(
    "ignoreConference",
    (context, number) => ignoreConference(numberOf(context, number)),
    null,
    { apiLevel: 5 },
  );
  registerCommand("showShareConferenceDialog", (_, number) =>
    dialogs.showShareConferenceDialog(number, openConferenceWindow),
  );
  registerCommand("openConferenceWindow", openConferenceWindow, null, { fromContent: true });
  registerCommand("openMainWindow", () => platform.call("ui.showAndFocusWindow"), null, {
    fromContent: true,
  });
}

const updateGrid = (): void => events.emit("conference.app.grid.update");

async function askAndCancel({ number, topic }: Conference): Promise<void> {
  const isSure = await showConfirm(lang.string("conference.cancelConfirm.content"), {
    title: lang.format("conference.cancelConfirm.title", topic),
    actions: [
      { type: "submit", label: lang.string("conference.cancelConfirm.submit") },
      { type: "cancel", label: lang.string("conference.cancelConfirm.cancel") },
    ],
  });
  if (!isSure) return;
  await cancelScheduledConference(number);
  updateGrid();
}

async function askAndDelete({ number, topic }: Conference): Promise<void> {
  if (!(await showConfirm(lang.format("conference.deleteConfirm.content", topic)))) return;
  await hideConference(number);
  updateGrid();
}

/** Returns the menu items for a meeting in the list. */
function createCardActions({ conference }: MenuContext): MenuEntries {
  if (!conference) return [];
  const { number, openedBy, startTime = 0, status, type } = conference;
  const canChange =
    type === ConferenceType.scheduled &&
    status === "notStarted" &&
    isCurrentUser(openedBy) &&
    startTime - Date.now() / 1000 > LAST_CHANGE;
  const act = (operation: () => unknown) => () => {
    void perform(operation);
    displayHide(CONFERENCE_DETAIL_DIALOG_ID);
  };
  return [
    status !== "closed" && {
      id: "conference-share",
      label: lang.string("ext.app.share"),
      click: () => void perform(() => dialogs.showShareConferenceDialog(number)),
    },
    canChange && {
      id: "conference-edit",
      label: lang.string("menu.edit"),
      click: act(() => dialogs.showConferenceAppointmentEditDialog(conference)),
    },
    canChange && {
      id: "conference-cancel",
      label: lang.string("common.cancel"),
      click: act(() => askAndCancel(conference)),
    },
    status === "closed" && {
      id: "conference-delete",
      label: lang.string("common.delete"),
      click: act(() => askAndDelete(conference)),
    },
  ];
}

function createMemberItems(context: MenuContext): MenuEntries {
  const member = findMember(context);
  const me = getCurrentUser();
  if (!member || !me || member.id === me.id) return [];
  const cgid = getOne2OneChatGid(member.id, me.id);
  if (!canUseConference(cgid)) return [];
  const subject = lang.format("conference.defaultOne2OneTopic", me.displayName);
  return [
    { type: "divider" },
    {
      id: "createConference",
      order: 1,
      label: lang.string("conference.create"),
      click: () =>
        void perform(() => createJitsiConference({ cgid, invitee: [member.id], subject })),
    },
  ];
}

/** Must only be called once per window. */
export function initConferenceUI(): void {
  registerCommands();
  addContextMenuCreator("conference.app.card.actions", createCardActions);
  addContextMenuCreator("member", createMemberItems);
}
