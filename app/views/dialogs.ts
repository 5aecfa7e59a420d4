/** The dialogs that the core opens. Their modules are loaded on demand. */
import { joinConference } from "@/core/conference/conference-api";
import type { Dialogs } from "@/core/dialogs";
import { sendFilesByRTC } from "@/core/im/file-transfers";
import { createShareProgress } from "@/views/chats/chat-share-messager";

export const mainDialogs: Dialogs = {
  joinConference,
  sendFilesByRTC,
  createShareProgress,
  async showCreateChatDialog() {
    const dialog = await import("@/views/chats/chat-create-dialog");
    return dialog.showCreateChatDialog();
  },
  async showAddCategoryDialog() {
    const dialog = await import("@/views/chats/add-category-dialog");
    return dialog.showAddCategoryDialog();
  },
  async showMemberSelectDialog(options) {
    const dialog = await import("@/views/common/member-select-dialog");
    return dialog.showMemberSelectDialog(options);
  },
  async showConfirmSendModeDialog(files, options) {
    const dialog = await import("@/views/chats/confirm-send-mode-dialog");
    return dialog.showConfirmSendModeDialog(files, options);
  },
  async showChatArchiveDialog(chat) {
    const dialog = await import("@/views/chats/chat-archive-dialog");
    return dialog.showChatArchiveDialog(chat);
  },
  async showChatMergeDialog(gid, name) {
    const dialog = await import("@/views/chats/chat-merge-dialog");
    return dialog.showChatMergeDialog(gid, name);
  },
  async createConferenceProcedures() {
    const procedures = await import("@/views/conference/create-conference");
    return procedures.createConferenceProcedures();
  },
  async showDetachedConferenceJoinDialog() {
    const dialogs = await import("@/views/conference-app/conference-dialogs");
    dialogs.showDetachedConferenceJoinDialog();
  },
  async showConferenceAppointmentDialog() {
    const dialogs = await import("@/views/conference-app/conference-dialogs");
    dialogs.showConferenceAppointmentDialog();
  },
  async showConferenceAppointmentEditDialog(conference) {
    const dialogs = await import("@/views/conference-app/conference-dialogs");
    dialogs.showConferenceAppointmentEditDialog(conference);
  },
  async showConferenceDetailDialog(conference) {
    const dialog = await import("@/views/conference-app/conference-detail-dialog");
    dialog.showConferenceDetailDialog(conference);
  },
  async showShareConferenceDialog(number, done) {
    const dialog = await import("@/views/chats/chat-conference-dialog");
    return dialog.showShareConferenceDialog(number, done);
  },
  async showConferenceInviteDialog(number, excludes, done) {
    const dialog = await import("@/views/chats/chat-conference-dialog");
    return dialog.showConferenceInviteDialog(number, excludes, done);
  },
};
