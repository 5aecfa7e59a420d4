/** Opens the file chooser through the page's hidden file input. */
interface FileFilter {
  readonly name?: string;
  readonly extensions: readonly string[];
}

export interface OpenFileOptions {
  readonly filters?: readonly FileFilter[];
}

type OnFiles = (files: File[] | null) => unknown;

/**
 * Converts file extensions to the input's `accept` attribute. Media types are kept; "*" accepts all
 * files.
 */
const formatAccept = ({ filters = [] }: OpenFileOptions): string =>
  filters
    .flatMap(({ extensions }) => extensions)
    .filter((extension) => extension !== "" && extension !== "*")
    .map((extension) => (extension.includes("/") ? extension : `.${extension}`))
    .join(",");

/** The callback isn't called when the user cancels. */
export function showOpenDialog(
  acceptOrOptions: string | OpenFileOptions | OnFiles = "",
  callback?: OnFiles,
): void {
  if (typeof acceptOrOptions === "function") {
    showOpenDialog("", acceptOrOptions);
    return;
  }
  const field = document.querySelector<HTMLInputElement>("#fileOpenButton");
  if (!field) throw new Error("This page has no file input.");
  field.accept =
    typeof acceptOrOptions === "string" ? acceptOrOptions : formatAccept(acceptOrOptions);
  // Replaces the handler of an earlier, cancelled choice.
  field.onchange = () => {
    const files = [...(field.files ?? [])];
    field.onchange = null;
    // Otherwise choosing the same file again triggers no event.
    field.value = "";
    callback?.(files.length > 0 ? files : null);
  };
  field.click();
}
