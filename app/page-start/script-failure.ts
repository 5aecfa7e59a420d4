/**
 * Shows an error when the page's script is missing or broken, for example after an incomplete
 * update.
 */

/** Replaces the loading indicator. English only, since no translations have been loaded yet. */
function showFailure(): void {
  const sentence = document.createElement("strong");
  sentence.textContent = "Tavrix couldn't start. If reloading doesn't help, install it again.";
  const button = document.createElement("button");
  button.className = "btn primary";
  button.textContent = "Reload";
  button.addEventListener("click", () => shellAPI.currentWindow.reload());
  document.getElementById("loading")?.replaceChildren(sentence, button);
}

/** Detects a script that can't be loaded or throws while it runs. */
export function watchScript(script: HTMLScriptElement): void {
  let hasFailed = false;
  const note = (): void => {
    hasFailed = true;
  };
  window.addEventListener("error", note);
  script.addEventListener("error", showFailure);
  script.addEventListener("load", () => {
    window.removeEventListener("error", note);
    if (hasFailed) showFailure();
  });
}
