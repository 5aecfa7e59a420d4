/** An event that a listener can call off, such as the closing of a window. */
export interface CancellableEvent {
  readonly defaultPrevented: boolean;
  preventDefault(): void;
}

export function createCancellableEvent<T extends object>(members: T): T & CancellableEvent {
  let isPrevented = false;
  return {
    ...members,
    get defaultPrevented() {
      return isPrevented;
    },
    preventDefault: () => {
      isPrevented = true;
    },
  };
}
