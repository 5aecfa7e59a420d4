/** The cropping package with its stylesheet; loaded when somebody crops a picture. */
import "cropperjs/dist/cropper.css";

export { default } from "cropperjs";
