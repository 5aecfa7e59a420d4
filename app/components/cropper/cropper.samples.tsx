import { drawPicture } from "@/components/sample-pictures";
import type { SampleSet } from "@/components/samples";
import { ImgCropper } from ".";

export default {
  title: "Image cropper",
  samples: {
    circle: {
      title: "For an avatar",
      draw: () => <ImgCropper inputImage={drawPicture(900, 600)} isPreviewCircle />,
    },
    empty: { title: "Without a picture", draw: () => <ImgCropper /> },
  },
} satisfies SampleSet;
