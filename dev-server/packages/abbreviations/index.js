const MEANINGS = {
  ETA: "estimated time of arrival",
  FYI: "for your information",
  PR: "pull request",
};

/** Also finds tags, whose attributes must stay as they are. */
const WORDS = new RegExp(`<[^>]*>|\\b(?:${Object.keys(MEANINGS).join("|")})\\b`, "g");

module.exports = {
  onRenderChatMessageContent: (html) =>
    html.replace(WORDS, (found) =>
      MEANINGS[found] ? `<abbr title="${MEANINGS[found]}">${found}</abbr>` : found,
    ),
};
