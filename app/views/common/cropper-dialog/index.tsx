import { createRef } from "react";
import { ImgCropper, type ImgCropperHandle } from "@/components/cropper";
import type { LayerCallback } from "@/components/display";
import { showToast } from "@/components/messager";
import { showModal } from "@/components/modal";
import { lang } from "@/core/lang";
import platform from "@/platform";
import { fileToBase64 } from "@/utils/file-helper";

const PICTURES = ".jpg,.jpeg,.png";
const SIDE = 100;

/**
 * Lets the user crop a picture to a circle for an avatar.
 *
 * @param image a data URL; empty if the user still has to choose a picture
 * @param onDone called with the cropped picture as the data URL of a PNG
 */
export function showImgCropperDialog(
  image: string,
  onDone: (dataUrl: string) => unknown,
  callback?: LayerCallback | null,
): ReturnType<typeof showModal> {
  const cropper = createRef<ImgCropperHandle>();
  const changePicture = (): false => {
    platform.call("dialog.showOpenDialog", PICTURES, (files) => {
      const [file] = files ?? [];
      if (!file) return;
      fileToBase64(file).then(
        ({ base64 }) => cropper.current?.setImage(base64),
        (error: unknown) => {
          console.warn("A picture can't be read.", error);
          showToast(lang.error("CANNOT_HANDLE_IMAGE"), { type: "danger" });
        },
      );
    });
    return false;
  };
  return showModal(
    {
      id: "app-img-cropper-dialog",
      modal: true,
      closeButton: false,
      content: <ImgCropper ref={cropper} inputImage={image} isPreviewCircle />,
      actions: [
        { type: "change", label: lang.string("common.changeUploadPhoto"), click: changePicture },
        { type: "submit" },
        { type: "cancel" },
      ],
      onSubmit() {
        const { current: engine } = cropper.current?.cropperRef ?? {};
        if (!engine) return false;
        onDone(engine.getCroppedCanvas({ width: SIDE, height: SIDE }).toDataURL());
        return true;
      },
    },
    callback,
  );
}

export default { show: showImgCropperDialog };
