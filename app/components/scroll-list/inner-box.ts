/** Detects scrollable elements inside a list, such as long code in a message. */

export const scrollsItself = (element: Element): boolean =>
  element.scrollHeight > element.clientHeight &&
  /auto|scroll/.test(getComputedStyle(element).overflowY);

/** Scroll positions can be fractions. */
const AT_END = 1;

const canMove = ({ scrollTop, scrollHeight, clientHeight }: Element, distance: number): boolean =>
  distance > 0 ? scrollTop + clientHeight < scrollHeight - AT_END : scrollTop > 0;

/** Whether the browser would scroll an element under the pointer. */
export function movesInnerBox(
  target: EventTarget | null,
  around: Element,
  distance: number,
): boolean {
  let element = target instanceof Element ? target : null;
  for (; element && element !== around; element = element.parentElement) {
    if (canMove(element, distance) && scrollsItself(element)) return true;
  }
  return false;
}
