/** What to do about a script of the page that is broken or missing, as after half an update. */

/** Nothing that could translate has loaded; the ring it takes the place of says "Loading". */
function showFailure(): void {
  const sentence = document.createElement("strong");
  sentence.textContent = "Tavrix couldn't start. If reloading doesn't help, install it again.";
  const button = document.createElement("button");
  button.className = "btn primary";
  button.textContent = "Reload";
  button.addEventListener("click", () => shellAPI.currentWindow.reload());
  document.getElementById("loading")?.replaceChildren(sentence, button);
}

/** Says so when the script can't be loaded, or fails before it has run to its end. */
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
