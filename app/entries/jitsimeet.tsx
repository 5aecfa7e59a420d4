import "@/style/index.css";
import "@/views/conference/jitsi-app/jitsi-app.css";
import { openMeetingFrame } from "@/views/conference/jitsi-app/meeting-frame";

async function start(): Promise<void> {
  if (!window.jitsimeetAPI) throw new Error("This window belongs to a main window.");
  const frame = openMeetingFrame(window.jitsimeetAPI);
  const [{ startChildPage }, { default: JitsiApp }] = await Promise.all([
    import("@/views/common/child-page"),
    import("@/views/conference/jitsi-app"),
  ]);
  await startChildPage(<JitsiApp frame={frame} />);
}

start().catch(console.error);
