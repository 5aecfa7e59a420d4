import { perform } from "@/core/server/perform";
import { delay } from "@/utils/delay";

/**
 * Handler for the confirm button of a dialog. The dialog closes without waiting for the server, and
 * a toast reports later errors. If the change fails immediately, for example while offline, the
 * dialog stays open and keeps its input.
 */
export async function submitChange(change: () => unknown): Promise<boolean> {
  const isDone = perform(async () => {
    await change();
    return true;
  });
  const answer = await Promise.race([isDone, delay(0).then(() => true)]);
  return answer === true;
}
