/*
 * Builds the shared file helpers on the functions of `localAPI`.
 */
import { createFileHelpers } from "@/utils/fs-helper";

export const fs = createFileHelpers(localAPI);
