import { startChildPage } from "@/views/common/child-page";
import WebviewWindow from "@/views/webview";

startChildPage(<WebviewWindow />, { theme: window.webviewAPI?.theme });
