import { perform } from "@/core/im/im-ui/menu-helper";
import { delay } from "@/utils/delay";

/**
 * What the confirm button of a dialog does. The dialog closes without waiting for the server, and a
 * toast says so if the change fails later. It stays open, with all that was typed, when the change
 * fails at once, as without a connection.
 */
export async function submitChange(change: () => unknown): Promise<boolean> {
  const isDone = perform(async () => {
    await change();
    return true;
  });
  const answer = await Promise.race([isDone, delay(0).then(() => true)]);
  return answer === true;
}
