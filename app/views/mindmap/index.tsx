import { useState } from "react";
import ErrorBoundary from "@/components/error-boundary";
import Spinner from "@/components/spinner";
import type { MindMapWindow } from "@/core/files/files-ui";
import { ChildWindow, LoadFailure, useText } from "@/views/common/child-page";
import type { MindMapAPI } from "@/views/common/mind-map-window";
import useLang from "@/views/common/use-lang";
import MapView from "./map-view";
import "./mindmap.css";

declare global {
  interface Window {
    readonly mindmapAPI?: MindMapAPI;
  }
}

/** Viewer for an untrusted mind map. */
export default function MindMap() {
  const [lang] = useLang();
  const [{ fileName = "", fileExt = "", fileContent }] = useState<Partial<MindMapWindow>>(
    () => window.mindmapAPI?.mindMapInfo ?? {},
  );
  const loaded = useText(fileContent);
  const renderContent = () => {
    if (!loaded) return <Spinner className="app-mind-map-wait" />;
    const isMap = loaded !== "failed" && loaded.text !== "" && fileExt.toLowerCase() === "mm";
    if (!isMap) return <LoadFailure />;
    return (
      <ErrorBoundary fallbackComponent={<LoadFailure />}>
        <MapView xml={loaded.text} title={fileName} />
      </ErrorBoundary>
    );
  };
  return (
    <ChildWindow title={`${lang.string("file.preview")} - ${fileName}`} heading={fileName}>
      {renderContent()}
    </ChildWindow>
  );
}
