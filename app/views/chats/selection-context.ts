import { createContext } from "react";

/** Lets people choose several messages of a chat. Outside a chat view nothing can be chosen. */
export interface SelectionState {
  readonly chosen: ReadonlySet<number>;
  readonly selection: boolean;
  readonly startMultiSelection?: (() => void) | undefined;
  readonly onClickMultiSelection?: ((messageID: number) => void) | undefined;
}

const SelectionContext = createContext<SelectionState>({ chosen: new Set(), selection: false });

export default SelectionContext;
