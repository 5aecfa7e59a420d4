/**
 * Runs before each test file outside of a page. An aborted run leaves its workers behind: this ends
 * them, together with the displays and programs that they started.
 */
process.on("disconnect", () => process.kill(process.pid, "SIGKILL"));
