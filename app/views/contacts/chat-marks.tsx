import Icon from "@/components/icon";

export interface ChatMarksProps {
  isMuted: boolean;
  isStarred: boolean;
}

/** Icons for muted and starred chats at the end of a row. */
const ChatMarks = ({ isMuted, isStarred }: ChatMarksProps) => (
  <>
    {isMuted && <Icon name="bell-off" className="muted" />}
    {isStarred && <Icon name="pin" className="muted" />}
  </>
);

export default ChatMarks;
