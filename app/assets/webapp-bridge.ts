/**
 * Runs before the scripts of a web page that is shown inside the application. Such a page can't open
 * dialogs of its own: questions are refused, and messages are shown by the view around the page,
 * which catches the address that stands for one.
 */

/** Runs in the page's own script scope, carried there as text. */
function replaceDialogs(): void {
  const refuse = (name: string) => () => {
    console.log(`The function "${name}" is disabled in the web view.`);
  };
  Object.assign(window, {
    confirm: refuse("confirm"),
    prompt: refuse("prompt"),
    alert: (message: unknown = "") => {
      const text = encodeURIComponent(String(message).replace(/\p{Surrogate}/gu, "\uFFFD"));
      window.open(`krt://webview/alert/${text}`, "_blank");
    },
  });
}

const script = document.createElement("script");
script.textContent = `(${replaceDialogs})()`;
// The document may still be without any element.
(document.documentElement ?? document).append(script);
script.remove();

export {};
