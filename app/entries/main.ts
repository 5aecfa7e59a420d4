/** The page of a main window. */
import "@/style/index.css";
import "@/platform";

document.body.dataset.started = "true";
