import { Component, type HTMLAttributes, type RefObject } from "react";

export interface SteadyBoxProps extends HTMLAttributes<HTMLDivElement> {
  box: RefObject<HTMLDivElement | null>;
  /** Selector for the rows. */
  rows: string;
}

interface Place {
  readonly row: HTMLElement;
  readonly top: number;
}

/**
 * A box that scrolls. The rows in view stay in place while others are added or removed above them.
 * Browsers only do so for boxes that aren't at their top.
 */
export default class SteadyBox extends Component<SteadyBoxProps> {
  override getSnapshotBeforeUpdate({ rows }: SteadyBoxProps): readonly Place[] {
    const { current: box } = this.props.box;
    if (!box) return [];
    const { scrollTop, clientHeight } = box;
    return [...box.querySelectorAll<HTMLElement>(rows)]
      .map((row) => ({ row, top: row.offsetTop }))
      .filter(
        ({ row, top }) => top + row.offsetHeight > scrollTop && top < scrollTop + clientHeight,
      );
  }

  override componentDidUpdate(_props: SteadyBoxProps, _state: object, places: readonly Place[]) {
    const { current: box } = this.props.box;
    // The first rows in view may have been removed.
    const kept = places.find(({ row }) => row.isConnected);
    if (box && kept) box.scrollTop += kept.row.offsetTop - kept.top;
  }

  override render() {
    const { box, rows: _, ...rest } = this.props;
    return <div {...rest} ref={box} />;
  }
}
