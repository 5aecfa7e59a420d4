import { startChildPage } from "@/views/common/child-page";
import MindMap from "@/views/mindmap";

startChildPage(<MindMap />);
