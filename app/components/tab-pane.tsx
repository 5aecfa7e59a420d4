import type { HTMLAttributes, ReactNode } from "react";

export interface TabPaneProps extends Omit<HTMLAttributes<HTMLDivElement>, "children"> {
  label?: ReactNode;
  /** A function is only called while the pane is visible. */
  children?: ReactNode | (() => ReactNode);
}

/** A pane of `Tabs`, identified by its React key. */
export default function TabPane({ label: _label, children, ...rest }: TabPaneProps) {
  return <div {...rest}>{typeof children === "function" ? children() : children}</div>;
}
