/**
 * Restricts a page to the application's own scripts: only the entry script gets the nonce, which
 * the modules that it imports inherit. Extensions need `eval`.
 */
export function restrictScripts(nonce: string): void {
  const policy = document.createElement("meta");
  policy.httpEquiv = "Content-Security-Policy";
  policy.content = `script-src 'nonce-${nonce}' 'unsafe-eval'; worker-src 'self'; object-src 'none'; base-uri 'none'`;
  // The bundler's loader reads the nonce from here when it preloads modules.
  const note = document.createElement("meta");
  note.setAttribute("property", "csp-nonce");
  note.nonce = nonce;
  document.head.append(note, policy);
}
