import { useState } from "react";
import AdvancedImageViewer from "@/components/advanced-image-viewer";
import Button from "@/components/button";
import MediaPreview, { type MediaItem, type MediaObtainer } from "@/components/media-preview";
import { showMediaPreviewDialog } from "@/components/media-preview-dialog";
import { drawPicture } from "@/components/sample-pictures";
import type { SampleSet } from "@/components/samples";
import { showImageViewer } from ".";

const TEXTS = {
  prevText: "上一张",
  nextText: "下一张",
  obtainText: "重新加载",
  zoomInText: "放大",
  zoomOutText: "缩小",
  zoomResetText: "原始大小",
  rotate90Text: "旋转 90°",
  saveAsText: "图片另存为…",
};

const ITEMS: readonly MediaItem[] = [
  { src: drawPicture(800, 400), title: "hills.png" },
  { src: drawPicture(300, 900), title: "tower.png" },
  { errorMessage: "图片已撤回", title: "recalled.png" },
  { src: "data:image/png,damaged", title: "damaged.png" },
  { src: drawPicture(3000, 2000), title: "large.png" },
].map((item, index, { length }) => ({ ...item, prev: index > 0, next: index < length - 1 }));

/** Delivers items after a delay, like a server. */
const createObtainer = (): MediaObtainer => {
  let place = 0;
  const move = (by: number) => async () => {
    await new Promise((resolve) => setTimeout(resolve, 150));
    place += by;
    return ITEMS[place];
  };
  return { current: ITEMS[0] ?? {}, obtainPrev: move(-1), obtainNext: move(1), obtain: move(0) };
};

function Preview() {
  const [obtainer] = useState(createObtainer);
  return (
    <div style={{ height: 420, background: "var(--surface-index)" }}>
      <MediaPreview
        {...TEXTS}
        title="预览"
        showActions
        obtainer={obtainer}
        handleMediaSaveAs={() => undefined}
      />
    </div>
  );
}

export default {
  title: "Image viewer and preview",
  samples: {
    viewer: {
      title: "One picture, with its buttons",
      wide: true,
      draw: () => (
        <div style={{ height: 260, background: "var(--surface-index)" }}>
          <AdvancedImageViewer {...TEXTS} src={drawPicture(480, 320)} showActions />
        </div>
      ),
    },
    preview: { title: "Several, one at a time", wide: true, draw: () => <Preview /> },
    dialogs: {
      title: "Over the whole window",
      draw: () => (
        <div className="kit-row">
          <Button
            label="图片"
            className="open-viewer"
            onClick={() => showImageViewer(drawPicture(1600, 1200))}
          />
          <Button
            label="多张图片"
            className="open-preview"
            onClick={() =>
              showMediaPreviewDialog(createObtainer(), {
                mediaPreviewProps: { ...TEXTS, showActions: true },
              })
            }
          />
        </div>
      ),
    },
  },
} satisfies SampleSet;
