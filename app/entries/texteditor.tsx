import { startChildPage } from "@/views/common/child-page";
import TextEditor from "@/views/texteditor";

startChildPage(<TextEditor />);
