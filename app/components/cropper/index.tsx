/** Crops a picture to a square, for avatars. */
import type Cropper from "cropperjs";
import { type Ref, type RefObject, useEffect, useImperativeHandle, useRef, useState } from "react";
import Icon from "@/components/icon";
import { showToast } from "@/components/messager";
import { useLang } from "@/core/lang/lang-context";
import { classes } from "@/utils/html-helper";
import { getPageZoom } from "@/utils/page-zoom";
import { toBitmap } from "@/utils/vector-picture";
import "./cropper.css";

export interface ImgCropperHandle {
  /** Replaces the picture. */
  setImage(address: string): void;
  /**
   * The cropping library's instance once a picture is loaded; `getCroppedCanvas` returns the
   * result.
   */
  readonly cropperRef: RefObject<Cropper | null>;
}

export interface ImgCropperProps {
  ref?: Ref<ImgCropperHandle>;
  /** From `toBitmap`, if the picture is untrusted. */
  inputImage?: string;
  /** Maximum zoom, relative to the initial size. */
  maxMagnification?: number;
  isPreviewCircle?: boolean;
}

const AREA_SIZE = 200;

/** @param side length of the square crop area */
const createEngineOptions = (side: number): Cropper.Options => ({
  aspectRatio: 1,
  autoCropArea: 1,
  background: false,
  center: false,
  cropBoxMovable: false,
  cropBoxResizable: false,
  dragMode: "move",
  guides: false,
  highlight: false,
  minContainerHeight: side,
  minContainerWidth: side,
  minCropBoxHeight: side,
  minCropBoxWidth: side,
  rotatable: false,
  scalable: false,
  toggleDragModeOnDblclick: false,
  viewMode: 3,
});

/** Minimum and maximum ratio between displayed and natural size. */
interface ZoomRange {
  readonly least: number;
  readonly most: number;
}

export function ImgCropper({
  ref,
  inputImage = "",
  maxMagnification = 3,
  isPreviewCircle = false,
}: ImgCropperProps) {
  const [lang] = useLang();
  const [address, setAddress] = useState(inputImage);
  const [range, setRange] = useState<ZoomRange | null>(null);
  const [zoom, setZoom] = useState(0);
  const picture = useRef<HTMLImageElement>(null);
  const preview = useRef<HTMLDivElement>(null);
  const cropperRef = useRef<Cropper>(null);
  const [pageZoom] = useState(getPageZoom);
  const side = AREA_SIZE * pageZoom;

  const setImage = (next: string): void => {
    if (!next) {
      setAddress("");
      return;
    }
    toBitmap(next).then(setAddress, () => {
      showToast(lang.string("error.CANNOT_HANDLE_IMAGE"), { type: "danger", autoHide: true });
    });
  };
  useImperativeHandle(ref, () => ({ setImage, cropperRef }));

  useEffect(() => {
    const element = picture.current;
    if (!address || !element) return;
    let engine: Cropper | undefined;
    let isGone = false;
    let most = Number.POSITIVE_INFINITY;
    const start = async () => {
      const { default: Engine } = await import("./engine");
      if (isGone) return;
      engine = new Engine(element, {
        ...createEngineOptions(side),
        ...(preview.current && { preview: preview.current }),
        ready() {
          if (!engine || isGone) return;
          const { width, naturalWidth } = engine.getCanvasData();
          const least = width / naturalWidth;
          most = least * maxMagnification;
          cropperRef.current = engine;
          setRange({ least, most });
          setZoom(least);
        },
        zoom(event) {
          const { ratio } = event.detail;
          if (ratio <= most) {
            setZoom(ratio);
            return;
          }
          event.preventDefault();
          engine?.zoomTo(most);
        },
      });
    };
    start().catch((error: unknown) => console.error("The cropper could not be loaded.", error));
    return () => {
      isGone = true;
      engine?.destroy();
      cropperRef.current = null;
      setRange(null);
    };
  }, [address, maxMagnification, side]);

  const zoomTo = (ratio: number): void => {
    const engine = cropperRef.current;
    if (!engine) return;
    const { width, height } = engine.getContainerData();
    engine.zoomTo(ratio, { x: width / 2, y: height / 2 });
  };
  const { least, most } = range ?? { least: 0, most: 1 };
  return (
    <div className={classes("img-cropper", { circle: isPreviewCircle, empty: !range })}>
      <div className="img-cropper-area">
        {address && (
          // The library uses pointer positions as its own pixels, so it must not be zoomed.
          <div
            className="img-cropper-engine"
            style={{ zoom: 1 / pageZoom, width: side, height: side }}
          >
            <img key={address} ref={picture} src={address} alt="" />
          </div>
        )}
        {isPreviewCircle && <div className="img-cropper-mask" />}
        <div className="img-cropper-zoom">
          <Icon name="mdi-minus" size={24} />
          <input
            type="range"
            aria-label={lang.string("media.zoomIn")}
            disabled={!range}
            min={least}
            max={most}
            step={(most - least) / 100 || "any"}
            value={range ? zoom : 0}
            onChange={(event) => zoomTo(event.target.valueAsNumber)}
          />
          <Icon name="mdi-plus" size={24} />
        </div>
      </div>
      <div className="img-cropper-result">
        <div ref={preview} className="img-cropper-preview" aria-hidden="true" />
        <span>{lang.string("common.previewCropper")}</span>
      </div>
    </div>
  );
}
