/** One dialog for all ways into a meeting: each takes the place of the one before. */
export const CONFERENCE_CREATE_DIALOG_ID = "conference-create-dialog";
