/** The cipher for socket messages. */
export const crypto = { encrypt: localAPI.encrypt, decrypt: localAPI.decrypt };
