import { startChildPage } from "@/views/common/child-page";
import JitsiApp from "@/views/conference/jitsi-app";

startChildPage(<JitsiApp />);
