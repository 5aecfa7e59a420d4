/** Divides window widths into four classes, so that views only change their layout between them. */
import { ListenerSet, type Subscription } from "./listener-set";

export const WindowSizeType = { small: 1, middle: 2, normal: 3, large: 4 } as const;
export type WindowSizeType = (typeof WindowSizeType)[keyof typeof WindowSizeType];

const typeOf = (width: number): WindowSizeType => {
  if (width < 500) return WindowSizeType.small;
  if (width < 740) return WindowSizeType.middle;
  return width < 1080 ? WindowSizeType.normal : WindowSizeType.large;
};

export class WindowSizeInfo {
  readonly type: WindowSizeType;

  constructor(
    readonly width = window.innerWidth,
    readonly height = window.innerHeight,
  ) {
    this.type = typeOf(width);
  }

  get isSmall(): boolean {
    return this.type === WindowSizeType.small;
  }

  get isLargerThanSmall(): boolean {
    return this.type > WindowSizeType.small;
  }

  get isMiddle(): boolean {
    return this.type === WindowSizeType.middle;
  }

  get isLargerThanMiddle(): boolean {
    return this.type > WindowSizeType.middle;
  }

  get isSmallerThanMiddle(): boolean {
    return this.type < WindowSizeType.middle;
  }

  get isNormal(): boolean {
    return this.type === WindowSizeType.normal;
  }

  get isLargerThanNormal(): boolean {
    return this.type > WindowSizeType.normal;
  }

  get isSmallerThanNormal(): boolean {
    return this.type < WindowSizeType.normal;
  }

  get isLarge(): boolean {
    return this.type === WindowSizeType.large;
  }

  get isSmallerThanLarge(): boolean {
    return this.type < WindowSizeType.large;
  }
}

let current = new WindowSizeInfo();

/** Returns whether the class has changed. */
function update(): boolean {
  const info = new WindowSizeInfo();
  if (info.type === current.type) return false;
  current = info;
  return true;
}

function followWindow(): void {
  if (update()) listeners.call(current);
}

const listeners = new ListenerSet<[info: WindowSizeInfo]>(() => {
  update();
  window.addEventListener("resize", followWindow);
  return () => window.removeEventListener("resize", followWindow);
});

/** Calls subscribers immediately, and again whenever the class changes. */
export const windowSizeTypeSubject = {
  get value(): WindowSizeInfo {
    if (listeners.isEmpty) update();
    return current;
  },

  subscribe(onChange: (info: WindowSizeInfo) => void): Subscription {
    const subscription = listeners.add(onChange);
    onChange(current);
    return subscription;
  },
};
