import { shareEmojiTable } from "@/components/emoji";
import { fillChathistoryAPI } from "@/core/chathistory-api";
import { LoadFailure, startChildPage } from "@/views/common/child-page";
import IndependentHistoryWindow from "@/views/history";
import { holdNewestPage } from "@/views/history/chat-history/newest-page";

const { chathistoryAPI } = window;
if (chathistoryAPI) {
  fillChathistoryAPI(chathistoryAPI);
  shareEmojiTable(chathistoryAPI.emojiTable);
  holdNewestPage(chathistoryAPI.newestPage);
}
startChildPage(chathistoryAPI ? <IndependentHistoryWindow {...chathistoryAPI} /> : <LoadFailure />);
