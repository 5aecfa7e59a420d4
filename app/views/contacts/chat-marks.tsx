import Icon from "@/components/icon";

export interface ChatMarksProps {
  isMuted: boolean;
  isStarred: boolean;
}

/** How the user treats a chat, at the end of its row. */
const ChatMarks = ({ isMuted, isStarred }: ChatMarksProps) => (
  <>
    {isMuted && <Icon name="bell-off" className="muted" />}
    {isStarred && <Icon name="pin" className="muted" />}
  </>
);

export default ChatMarks;
