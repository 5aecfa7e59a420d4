/**
 * Lets TypeScript accept imports of paths that end in ".css".
 */
declare module "*.css";
