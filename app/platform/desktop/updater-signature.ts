/**
 * Verifies the signature of an update. The signature file lies beside the package and is created
 * with the vendor's private key from the package's SHA-256 digest:
 *
 *     openssl dgst -sha256 -binary package.zip > digest
 *     openssl pkeyutl -sign -rawin -inkey key.pem -in digest -out package.zip.sig
 *
 * The setting "updater.publicKey" contains the output of `openssl pkey -in key.pem -pubout`.
 */
import { decodeBase64 } from "@/utils/base64";

const ALGORITHM = "Ed25519";

const readKey = (text: string): Uint8Array<ArrayBuffer> =>
  decodeBase64(text.replace(/-----[^-]+-----|\s/g, ""));

export async function isSignedBy(
  publicKey: string,
  content: BufferSource,
  signature: BufferSource,
): Promise<boolean> {
  const key = await crypto.subtle.importKey("spki", readKey(publicKey), ALGORITHM, false, [
    "verify",
  ]);
  const digest = await crypto.subtle.digest("SHA-256", content);
  return crypto.subtle.verify(ALGORITHM, key, signature, digest);
}
