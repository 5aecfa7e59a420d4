import type { HTMLAttributes, ReactNode } from "react";

export interface TabPaneProps extends Omit<HTMLAttributes<HTMLDivElement>, "children"> {
  label?: ReactNode;
  /** A function runs only while the pane is shown. */
  children?: ReactNode | (() => ReactNode);
}

/** One pane of `Tabs`, named by its key. */
export default function TabPane({ label: _label, children, ...rest }: TabPaneProps) {
  return <div {...rest}>{typeof children === "function" ? children() : children}</div>;
}
