export interface OptimizerErrorDetails {
  readonly scheme?: unknown;
  readonly optimizer?: unknown;
  /** The original value. */
  readonly originalData?: unknown;
  /** The value with defaults applied. */
  readonly encodeData?: unknown;
  /** The value that couldn't be decoded. */
  readonly encodedData?: unknown;
}

/** Reports data that doesn't match its scheme, or an invalid scheme. */
export class OptimizerError extends Error {
  override readonly name = "OptimizerError";
  declare readonly scheme: unknown;
  declare readonly optimizer: unknown;
  declare readonly originalData: unknown;
  declare readonly encodeData: unknown;
  declare readonly encodedData: unknown;

  constructor(message: string, details: OptimizerErrorDetails = {}) {
    super(message);
    // Not enumerable, so that login data isn't printed with the error.
    for (const [name, value] of Object.entries(details)) {
      Object.defineProperty(this, name, { value, enumerable: false });
    }
  }
}
