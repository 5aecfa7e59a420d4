import { fillChathistoryAPI } from "@/core/chathistory-api";
import { LoadFailure, startChildPage } from "@/views/common/child-page";
import IndependentHistoryWindow from "@/views/history";

const { chathistoryAPI } = window;
if (chathistoryAPI) fillChathistoryAPI(chathistoryAPI);
startChildPage(
  chathistoryAPI ? <IndependentHistoryWindow {...chathistoryAPI} /> : <LoadFailure />,
  {
    emoji: true,
  },
);
