import { expect, test } from "vitest";
import { isFromSameSite } from "./same-site";

const own = "https://app.firm.com/page";
const api = "https://api.firm.com/change";
const other = "https://other.com";

test.each<[string, boolean, string, string, string, Record<string, string>, string[]]>([
  ["another host of the site", true, "XHR", "POST", api, { Origin: "https://app.firm.com" }, [own]],
  ["another site", false, "XHR", "POST", api, { Origin: other }, [other]],
  [
    "a site at the same provider",
    false,
    "Image",
    "GET",
    "https://a.github.io/",
    { Referer: "https://b.github.io/" },
    ["https://b.github.io/"],
  ],
  ["a page that is left for this site", false, "Ping", "POST", api, { Origin: other }, [own]],
  ["a page that hides its address", true, "Image", "GET", api, {}, [own]],
  [
    "a page that hides its address and is left",
    false,
    "Ping",
    "POST",
    api,
    { Origin: "null" },
    [own],
  ],
  ["another site that hides its address", false, "Image", "GET", api, {}, [other]],
  ["a page without an origin", false, "XHR", "POST", api, { Origin: "null", Referer: own }, [own]],
  ["a page that has been closed", false, "Image", "GET", api, {}, []],
  ["a frame in another site", false, "XHR", "GET", api, { Referer: own }, [own, other]],
  ["a link in another site", true, "Document", "GET", own, { Referer: other }, [other]],
  ["a form in another site", false, "Document", "POST", own, { Origin: other }, [other]],
  [
    "a form in a page that hides its address",
    true,
    "Document",
    "POST",
    own,
    { Origin: "null" },
    [own],
  ],
  ["a new frame in another site", false, "Document", "GET", own, {}, [other, other]],
])("%s: %s", (_, isSame, resourceType, method, url, headers, addresses) => {
  const request = { method, url, headers };
  expect(isFromSameSite({ request, resourceType }, addresses)).toBe(isSame);
});
