/** Properties of a layer. Unknown ones become attributes of its box. */
import type { CSSProperties, HTMLAttributes, ReactNode } from "react";
import type DisplayLayer from "./display-layer";

export type LayerCallback = (layer: DisplayLayer) => void;
export type LoadCallback = (loaded: true, content: ReactNode, layer: DisplayLayer) => void;
export type LayerContent = ReactNode | Promise<ReactNode> | (() => ReactNode | Promise<ReactNode>);
export interface LayerAction {
  readonly type: string;
}

interface LayerSettings {
  id?: string;
  /** A value, a promise, or a function that returns either. */
  content?: LayerContent;
  contentLoadFail?: ReactNode;
  /** Shown while the content is loading; true shows a spinner. */
  loadingContent?: ReactNode;
  contentClassName?: string;
  header?: ReactNode;
  footer?: ReactNode;
  /** Shown between content and footer. */
  children?: ReactNode;
  className?: string | undefined;
  rootClassName?: string;
  style?: CSSProperties | undefined;
  zIndex?: number;
  /** CSS class of the animation. Without one, layers appear and disappear immediately. */
  animation?: string | false;
  /** Type of the layer: "modal", "messager", "contextmenu" or "popover". */
  plugName?: string;
  /** Clicks on the backdrop don't close the layer. */
  modal?: boolean;
  backdrop?: boolean;
  backdropClassName?: string;
  enableBackdropClick?: boolean;
  show?: boolean;
  /** Also handles keys pressed elsewhere in the window. A function receives all other keys. */
  hotkey?: boolean | ((event: KeyboardEvent, layer: DisplayLayer) => void);
  /** Keeps the hidden layer, so that it can be shown again. */
  cache?: boolean;
  listenUpdateStyle?: boolean;
  onShow?: LayerCallback | null;
  onShown?: LayerCallback | null;
  onHide?: LayerCallback | null;
  onHidden?: LayerCallback | null;
  onLoad?: LoadCallback | null;
  /** Escape cancels, Enter submits. */
  // biome-ignore lint/suspicious/noExplicitAny: dialogs hand their own kind of action and event on
  onAction?: ((action: any, event?: any) => unknown) | null;
}

type BoxAttributes = Omit<HTMLAttributes<HTMLDivElement>, keyof LayerSettings>;

export interface DisplayLayerProps extends BoxAttributes, LayerSettings {}

const SETTINGS: Readonly<Record<keyof LayerSettings, true>> = {
  id: true,
  content: true,
  contentLoadFail: true,
  loadingContent: true,
  contentClassName: true,
  header: true,
  footer: true,
  children: true,
  className: true,
  rootClassName: true,
  style: true,
  zIndex: true,
  animation: true,
  plugName: true,
  modal: true,
  backdrop: true,
  backdropClassName: true,
  enableBackdropClick: true,
  show: true,
  hotkey: true,
  cache: true,
  listenUpdateStyle: true,
  onShow: true,
  onShown: true,
  onHide: true,
  onHidden: true,
  onLoad: true,
  onAction: true,
};

export const boxAttributesOf = (props: DisplayLayerProps): BoxAttributes =>
  Object.fromEntries(Object.entries(props).filter(([name]) => !Object.hasOwn(SETTINGS, name)));
