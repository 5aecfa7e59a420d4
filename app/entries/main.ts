/** The page of a main window. */
import "@/style/index.css";

document.body.dataset.started = "true";
