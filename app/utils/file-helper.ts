export interface EncodedFile {
  /** The content as a data URL. */
  readonly base64: string;
  readonly name: string;
}

export const fileToBase64 = (file: File): Promise<EncodedFile> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve({ base64: String(reader.result), name: file.name });
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });

/** Creates a file from a data URL. The default name consists of time, size and type. */
export async function base64ToFile(dataUrl: string, name?: string): Promise<File> {
  const content = await (await fetch(dataUrl)).blob();
  const extension = content.type.split(/[/;]/)[1];
  const ownName = `${Date.now()}${content.size}${extension ? `.${extension}` : ""}`;
  return new File([content], name || ownName, { type: content.type });
}
