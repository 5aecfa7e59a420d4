export interface OptimizerErrorDetails {
  readonly scheme?: unknown;
  readonly optimizer?: unknown;
  /** The value that was given. */
  readonly originalData?: unknown;
  /** The same after its default was applied. */
  readonly encodeData?: unknown;
  /** What was to be decoded. */
  readonly encodedData?: unknown;
}

/** Data doesn't fit its scheme, or a scheme is no good. */
export class OptimizerError extends Error {
  override readonly name = "OptimizerError";
  declare readonly scheme: unknown;
  declare readonly optimizer: unknown;
  declare readonly originalData: unknown;
  declare readonly encodeData: unknown;
  declare readonly encodedData: unknown;

  constructor(message: string, details: OptimizerErrorDetails = {}) {
    super(message);
    // Hidden from whoever prints the error: the data may be somebody's login.
    for (const [name, value] of Object.entries(details)) {
      Object.defineProperty(this, name, { value, enumerable: false });
    }
  }
}
