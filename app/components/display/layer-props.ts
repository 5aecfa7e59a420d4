/** What a caller says about a layer. Everything else that it gives becomes an attribute of the box. */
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
  /** What the box shows: a value, a promise of one, or a function that answers either. */
  content?: LayerContent;
  contentLoadFail?: ReactNode;
  /** While the content is on its way: true shows the spinner. */
  loadingContent?: ReactNode;
  contentClassName?: string;
  header?: ReactNode;
  footer?: ReactNode;
  /** Stands between the content and the footer. */
  children?: ReactNode;
  className?: string | undefined;
  rootClassName?: string;
  style?: CSSProperties | undefined;
  zIndex?: number;
  /** A class of the stylesheets; showing and hiding complete at once without one. */
  animation?: string | false;
  /** The kind of layer: "modal", "messager", "contextmenu", "popover". */
  plugName?: string;
  /** A click on the backdrop never hides a modal layer. */
  modal?: boolean;
  backdrop?: boolean;
  backdropClassName?: string;
  enableBackdropClick?: boolean;
  show?: boolean;
  /** Whether keys pressed elsewhere in the window count; a function also gets all other keys. */
  hotkey?: boolean | ((event: KeyboardEvent, layer: DisplayLayer) => void);
  /** Keeps a hidden layer, to be shown again. */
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
