/*
 * Checks the address built for a document and what opening that document hands to the window
 * command. The real command registry is used, with two mock commands registered in place of the
 * warning and the window, so the tests read their arguments. The last test depends on its order:
 * it is refused first, then changes the same user and opens the document twice.
 */
import { expect, test, vi } from "vitest";
import { registerCommand } from "@/core/commander";
import { lang } from "@/core/lang";
import { createUser, setCurrentUser } from "@/core/profile";
import { generateCollaboraURL, type OfficeFile, openInCollabora } from ".";

// Reads give null and writes are dropped, so no stored setting can influence the results.
vi.stubGlobal("localStorage", { getItem: () => null, setItem: () => {}, removeItem: () => {} });
/**
 * Installed before any command runs, because the last test searches these calls for the session
 * id.
 */
const log = vi.spyOn(console, "log").mockImplementation(() => {});
lang.change("en", {
  "menu.edit": 'Edit "it"',
  "integrations.collaboraOffice.notConfigured": "No.",
});

const logIn = ({ isOld = false, requestType = "GET" } = {}) => {
  const user = createUser({ server: "https://chat.firm.com/main", account: "mia" });
  Object.assign(user, { id: 5, backendURL: "https://web/", sessionID: "s3cr3t", requestType });
  user.setVersionSupport({ collaboraEditing: !isOld });
  return setCurrentUser(user);
};
const file: OfficeFile = {
  id: 7,
  name: "Plan.docx",
  messageID: 9,
  previewType: "doc",
  editable: true,
};

/**
 * The login address has no port, so 11443 is a default. The protocol has lost its colon.
 */
const server = "serverName=main&protocol=https&hostname=chat.firm.com&port=11443&sessionID=s3cr3t";
test.each([
  [
    "a query",
    {},
    `https://web/index.php?m=integration&f=wopi&fileID=7&${server}&mode=ro&messageID=9&userID=5`,
  ],
  [
    "an old server",
    { isOld: true },
    `https://web/index.php?m=integration&f=wopi&fileID=7&${server}&userID=5`,
  ],
  [
    "a path",
    { requestType: "PATH_INFO" },
    "https://web/integration-wopi-7-main-https-chat.firm.com-11443-s3cr3t-ro-9-5.html",
  ],
])("the address of a document: %s", (_, about, address) => {
  expect(generateCollaboraURL(file, logIn(about))).toBe(address);
});

const shown = vi.fn();
const opened = vi.fn();
registerCommand("showMessager", (_, ...args) => shown(...args));
registerCommand("openWebviewWindow", (_, options) => opened(options));

test("a document opens if the server supports it, and its session isn't logged", async () => {
  // In this form the session id stands in the path without a parameter name beside it.
  const user = logIn({ requestType: "PATH_INFO" });
  await openInCollabora(file);
  expect(shown).toHaveBeenCalledWith("No.", { type: "warning" });
  expect(opened).not.toHaveBeenCalled();
  // Changes the current user in place, so the next call passes the check that stopped the first.
  user.serverSideIntegration = ["collaboraOffice"];
  await openInCollabora(file);
  const [options] = opened.mock.lastCall ?? [];
  expect(options).toMatchObject({ id: "officeFile-7", titleBarStyle: { background: "#1651aa" } });
  expect(JSON.stringify(log.mock.calls)).not.toContain("s3cr3t");
  const { code } = options.options.executeScript;
  expect(code).toContain(
    JSON.stringify({ address: generateCollaboraURL(file, user, true), label: 'Edit "it"' }),
  );
  // The constructor parses the script without running it, which shows that the quotes in the label
  // are escaped.
  expect(() => new Function(code)).not.toThrow();
  // A document that is already opened for editing gets no edit link.
  await openInCollabora({ ...file, previewType: "ppt" }, true);
  const { executeScript } = opened.mock.lastCall?.[0].options ?? {};
  expect(executeScript).toMatchObject({
    userGesture: true,
    code: expect.not.stringContaining("Edit"),
  });
});
