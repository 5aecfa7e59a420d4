/** The cropping library and its stylesheet, loaded on demand. */
import "cropperjs/dist/cropper.css";

export { default } from "cropperjs";
