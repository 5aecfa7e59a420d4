/** Shared by all meeting forms, so that opening one replaces the previous one. */
export const CONFERENCE_CREATE_DIALOG_ID = "conference-create-dialog";
