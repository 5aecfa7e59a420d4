import { withoutTurningMarks } from "@/utils/string-helper";

/**
 * Returns a file name that is safe to display. Direction marks can make a program such as
 * "holiday[…]gnp.exe" look like a picture.
 */
export const toShownName = (name: string): string => withoutTurningMarks(name);
