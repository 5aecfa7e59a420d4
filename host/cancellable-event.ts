/** An event whose default action can be prevented. */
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
