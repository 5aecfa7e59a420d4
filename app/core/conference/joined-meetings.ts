/**
 * Numbers of meetings that the user has joined. They are saved with the account until the server has
 * confirmed that the user left, so that a meeting can still be left if the program ends during it.
 */
import { db, writeToDatabase } from "@/core/db";
import { changeCommonData, getCommonDataItems } from "@/core/db/common-data";

const TYPE = "JoinedMeeting";

async function save(number: string, value?: true): Promise<void> {
  try {
    const changes = [{ type: TYPE, key: number, value }];
    await writeToDatabase(db.database?.identify, () => changeCommonData(changes));
  } catch (error) {
    console.warn("The meeting could not be saved on this computer.", error);
  }
}

export const rememberMeeting = (number: string): Promise<void> => save(number, true);

export const forgetMeeting = (number: string): Promise<void> => save(number);

export async function getJoinedMeetings(): Promise<string[]> {
  return [...(await getCommonDataItems(TYPE)).keys()];
}
