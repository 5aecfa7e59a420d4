/** Lets people choose files, by the hidden file field of the page. */
interface FileFilter {
  readonly name?: string;
  readonly extensions: readonly string[];
}

export interface OpenFileOptions {
  readonly filters?: readonly FileFilter[];
}

type OnFiles = (files: File[] | null) => unknown;

/** Endings get their dot, media types stay as they are; "*" stands for any. */
const formatAccept = ({ filters = [] }: OpenFileOptions): string =>
  filters
    .flatMap(({ extensions }) => extensions)
    .filter((extension) => extension !== "" && extension !== "*")
    .map((extension) => (extension.includes("/") ? extension : `.${extension}`))
    .join(",");

/** Nobody is called when the chooser is cancelled. */
export function showOpenDialog(
  acceptOrOptions: string | OpenFileOptions | OnFiles = "",
  callback?: OnFiles,
): void {
  if (typeof acceptOrOptions === "function") {
    showOpenDialog("", acceptOrOptions);
    return;
  }
  const field = document.querySelector<HTMLInputElement>("#fileOpenButton");
  if (!field) throw new Error("This page has no field to choose files with.");
  field.accept =
    typeof acceptOrOptions === "string" ? acceptOrOptions : formatAccept(acceptOrOptions);
  // One listener: that of a cancelled choice would get the next one's files.
  field.onchange = () => {
    const files = [...(field.files ?? [])];
    field.onchange = null;
    // Else choosing the same file again would be no change.
    field.value = "";
    callback?.(files.length > 0 ? files : null);
  };
  field.click();
}
