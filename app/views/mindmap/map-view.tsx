import MindElixir, { type MindElixirData, type Theme } from "mind-elixir";
import "mind-elixir/style.css";
import { useEffect, useMemo, useRef } from "react";
import { usePageEvent } from "@/components/hooks/use-page-event";
import { limitScale, wheelStep, zoomedIn, zoomedOut } from "@/components/image-viewer/geometry";
import ImageViewerActions from "@/components/image-viewer-actions";
import useLang from "@/views/common/use-lang";
import { freemindObjToMindMapData, freemindXmlToObj } from "./freemind";
import { growLists, shortenLists } from "./growing-lists";
import { announceTopic, handleTopicKey } from "./topic-keys";

const LIMITS = { minScale: 0.1, maxScale: 2 };
const SPEED = { wheelSpeed: 1, touchpadSpeed: 1 };

/** Uses CSS variables, so that the map follows the theme of the window. */
const THEME: Theme = {
  name: "window",
  palette: ["var(--accent-text)"],
  cssVar: {
    "--bgcolor": "var(--surface)",
    "--color": "var(--text)",
    "--main-color": "var(--text)",
    "--main-bgcolor": "var(--surface-raised)",
    "--main-radius": "var(--radius-large)",
    "--root-color": "var(--text-on-fill)",
    "--root-bgcolor": "var(--accent)",
    "--root-radius": "var(--radius-large)",
    "--selected": "var(--focus)",
  },
};

function zoomByWheel(mind: MindElixir, event: WheelEvent & { wheelDelta?: number }): void {
  event.preventDefault();
  const { ctrlKey, deltaY, wheelDelta = 0, clientX: x, clientY: y } = event;
  const turn = { ctrlKey: ctrlKey || wheelDelta === 0, deltaY, wheelDelta };
  const scale = mind.scaleVal + wheelStep(turn, mind.scaleVal, SPEED);
  mind.scale(limitScale(scale, LIMITS), { x, y });
}

const SIDES: Readonly<Record<string, 0 | 1>> = { left: MindElixir.LEFT, right: MindElixir.RIGHT };

/**
 * Keeps the branches of the root on the sides that are set in the file, and balances the others.
 */
function readMap(xml: string): MindElixirData {
  const tree = freemindXmlToObj(xml);
  const { nodeData } = freemindObjToMindMapData(tree);
  const positions = tree.map.node.node.map(({ attr }) => attr.position ?? "");
  let surplus = 0;
  const children = nodeData.children.map((child, index) => {
    const side = surplus > 0 ? MindElixir.RIGHT : MindElixir.LEFT;
    const direction = SIDES[positions[index] ?? ""] ?? side;
    surplus += direction === MindElixir.LEFT ? 1 : -1;
    return { ...child, direction };
  });
  return { nodeData: shortenLists({ ...nodeData, children }) };
}

function createMap(el: HTMLDivElement, data: MindElixirData): MindElixir {
  const mind: MindElixir = new MindElixir({
    el,
    direction: MindElixir.SIDE,
    editable: false,
    contextMenu: false,
    toolBar: false,
    keypress: false,
    allowUndo: false,
    scaleMin: LIMITS.minScale,
    scaleMax: LIMITS.maxScale,
    handleWheel: (event) => zoomByWheel(mind, event),
    theme: THEME,
  });
  growLists(mind);
  mind.bus.addListener("selectNodes", () => announceTopic(mind));
  mind.container.addEventListener("keydown", (event) => handleTopicKey(mind, event));
  mind.init(data).then(() => mind.container?.focus(), console.error);
  return mind;
}

export interface MapViewProps {
  /** Content of a FreeMind file. */
  xml: string;
  title: string;
}

export default function MapView({ xml, title }: MapViewProps) {
  const [lang] = useLang();
  const data = useMemo(() => readMap(xml), [xml]);
  const holder = useRef<HTMLDivElement>(null);
  const map = useRef<MindElixir>(null);
  useEffect(() => {
    if (!holder.current) return;
    const mind = createMap(holder.current, data);
    map.current = mind;
    return () => mind.destroy();
  }, [data]);
  useEffect(() => {
    map.current?.container.setAttribute("role", "tree");
    map.current?.container.setAttribute("aria-label", title);
  }, [title]);
  const windowSize = useRef([innerWidth, innerHeight] as const);
  // Keep the centre of the view when the window's size changes.
  usePageEvent("resize", () => {
    const [width, height] = windowSize.current;
    windowSize.current = [innerWidth, innerHeight];
    map.current?.move((innerWidth - width) / 2, (innerHeight - height) / 2);
  });
  const zoom = (change: typeof zoomedIn) => () => {
    const mind = map.current;
    mind?.scale(change(mind.scaleVal, LIMITS));
  };
  const reset = () => {
    map.current?.scale(1);
    map.current?.toCenter();
  };
  return (
    <div className="app-mind-map">
      <div ref={holder} className="app-mind-map-holder" />
      <ImageViewerActions
        zoomOut={zoom(zoomedOut)}
        zoomOutText={lang.string("media.zoomOut")}
        zoomIn={zoom(zoomedIn)}
        zoomInText={lang.string("media.zoomIn")}
        resetTransforms={reset}
        zoomResetText={lang.string("media.zoomReset")}
      />
    </div>
  );
}
