/** The socket's cipher: AES-256-CBC over whole texts. */
export const crypto = { encrypt: localAPI.encrypt, decrypt: localAPI.decrypt };
