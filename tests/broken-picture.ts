/**
 * Loads the missing picture "x" and waits for its error. Afterwards, the error handlers of all
 * elements have run that the page has created with this picture before.
 */
export async function failToLoadPicture(): Promise<void> {
  // The first one may share the request of the others, and its handler may run before theirs.
  for (let time = 0; time < 2; time++) {
    await new Promise((resolve) => {
      const picture = new Image();
      picture.addEventListener("error", resolve);
      picture.src = "x";
    });
  }
}
