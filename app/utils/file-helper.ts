export interface EncodedFile {
  /** The content as a data URL. */
  readonly base64: string;
  readonly name: string;
}

export const blobToDataURI = (blob: Blob): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(blob);
  });

export const fileToBase64 = async (file: File): Promise<EncodedFile> => ({
  base64: await blobToDataURI(file),
  name: file.name,
});

/** Creates a file from a data URL. The default name consists of time, size and type. */
export async function base64ToFile(dataUrl: string, name?: string): Promise<File> {
  const content = await (await fetch(dataUrl)).blob();
  const extension = content.type.split(/[/;]/)[1];
  const ownName = `${Date.now()}${content.size}${extension ? `.${extension}` : ""}`;
  return new File([content], name || ownName, { type: content.type });
}
