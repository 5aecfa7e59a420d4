/** Also counts Chinese and Japanese, which have no blanks between words. */
const segmenter = new Intl.Segmenter(undefined, { granularity: "word" });

const countWords = (text) =>
  [...segmenter.segment(text)].filter(({ isWordLike }) => isWordLike).length;

module.exports = {
  contextMenuCreators: [
    {
      match: "message.text",
      create: ({ message }) => [
        {
          label: { default: "Count words", "zh-cn": "统计词数" },
          icon: "mdi-counter",
          click: () =>
            Vext.call("notification.showDesktopNotification", `${countWords(message.content)}`),
        },
      ],
    },
  ],
};
