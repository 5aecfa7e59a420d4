/** Shows an error message and a way to continue if the page can't start. */
import { reloadWindow } from "@/components/desktop";
import { lang } from "@/core/lang";
import { zhCN } from "@/lang/zh-cn";

const text = (key: keyof typeof zhCN): string => lang.string(key, zhCN[key]);

export function showStartFailure(error: unknown): void {
  console.error("The page could not start.", error);
  const holder = document.getElementById("loading");
  if (!holder) return;
  const sentence = document.createElement("strong");
  sentence.textContent = text("app.startFailure");
  const button = document.createElement("button");
  button.className = "btn primary";
  button.textContent = text("app.startAgain");
  button.addEventListener("click", reloadWindow);
  holder.replaceChildren(sentence, button);
}
