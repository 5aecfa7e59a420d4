import type { LayerCallback } from "@/components/display";
import { showModal } from "@/components/modal";
import fuid from "@/utils/fuid";
import { classes } from "@/utils/html-helper";
import { getPageZoom } from "@/utils/page-zoom";
import { useOwnDialog } from "@/views/common/use-own-dialog";
import WebviewFrame, {
  type WebviewFrameProps,
  type WebviewOptions,
} from "@/views/common/webview-frame";
import "./webview-dialog.css";

type Length = number | string;

export interface WebviewDialogOptions extends WebviewOptions {
  readonly width?: Length;
  readonly height?: Length;
  /** "lg" leaves a margin to the window's edges, "full" leaves none. */
  readonly size?: "lg" | "full" | (string & {});
  readonly isMaximizeOnPopup?: boolean | string;
  /** Shown instead of the page's titles. */
  readonly title?: string;
}

/** Pixels between a large dialog and each edge of the window. */
const MARGIN = 20;

/** Options from links are texts, also numbers. */
const withUnit = (length: Length): string =>
  /^\d+(?:\.\d+)?$/.test(String(length)) ? `${length}px` : String(length);

function findUsualSize(size: string | undefined): readonly [width: Length, height: Length] {
  const zoom = getPageZoom();
  if (size === "full") return ["100%", "100%"];
  if (size !== "lg") return [860, 640];
  return [window.innerWidth / zoom - 2 * MARGIN, window.innerHeight / zoom - 2 * MARGIN];
}

function UserPage({ displayId, ...rest }: WebviewFrameProps & { displayId: string }) {
  useOwnDialog(displayId);
  return <WebviewFrame displayId={displayId} {...rest} />;
}

/** Shows a web page in a dialog, which the page can resize and close. */
export function showWebviewDialog(
  url: WebviewFrameProps["src"],
  options: WebviewDialogOptions = {},
  callback?: LayerCallback | null,
): ReturnType<typeof showModal> {
  const { size, isMaximizeOnPopup = false, title, ...others } = options;
  const [usualWidth, usualHeight] = findUsualSize(size);
  const { width = usualWidth, height = usualHeight, ...rest } = others;
  const id = fuid();
  return showModal(
    {
      id,
      "aria-labelledby": `${id}-title`,
      className: classes("webview-dialog", { "is-full": size === "full" }),
      // The title bar isn't part of the box's height.
      style: { width: withUnit(width), height: `calc(${withUnit(height)} - var(--bar))` },
      // A click beside the dialog must not discard what was typed into the page.
      modal: true,
      actions: false,
      animation: "enter-from-bottom fade",
      listenUpdateStyle: true,
      content: (
        <UserPage
          displayId={id}
          src={url}
          options={rest}
          title={title}
          isMaximizeOnPopup={String(isMaximizeOnPopup) === "true"}
        />
      ),
    },
    callback,
  );
}

export default { show: showWebviewDialog };
