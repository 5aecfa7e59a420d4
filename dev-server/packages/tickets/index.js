/** Where the tickets are. The company's server sends its own address. */
let address = "https://example.com/tickets/";

/** Finds ticket numbers, and the tags, links and code in which numbers must stay as they are. */
const NUMBERS =
  /<(a|code|pre)\b[\s\S]*?<\/\1>|<(?:"[^"]*"|'[^']*'|[^"'>])*>|(?<![\w&/#])#(\d{1,9})\b/gi;

module.exports = {
  onAttach(extension) {
    address = extension.serverData?.address ?? address;
  },

  onRenderChatMessageContent: (html) =>
    html.replace(NUMBERS, (found, _tag, number) =>
      number ? `<a href="${address}${number}">#${number}</a>` : found,
    ),

  urlInspectors: {
    test: (url) => url.startsWith(address),
    // The card needs nothing from the page itself.
    noMeta: true,
    inspect: (url) => ({
      url,
      title: `#${url.slice(address.length)}`,
      subtitle: address,
      icon: "mdi-ticket-confirmation-outline",
    }),
  },

  contextMenuCreators: [
    {
      match: "message.text",
      create: ({ message }) => [
        {
          label: { default: "Remind me of this", "zh-cn": "提醒我这条消息" },
          icon: "mdi-bell-outline",
          click: () => Vext.call("notification.sendLocalNotification", message.content),
        },
      ],
    },
  ],
};
