/**
 * Runs before each test file outside of a page. A run that is broken off leaves its workers behind;
 * they end here, and with them the displays and programs that they have started.
 */
process.on("disconnect", () => process.kill(process.pid, "SIGKILL"));
