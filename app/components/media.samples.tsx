import MediaHolder from "./media-holder";
import { drawPicture } from "./sample-pictures";
import type { SampleSet } from "./samples";

const SILENCE = `data:audio/wav;base64,${btoa(
  `RIFF\x24\x04\0\0WAVEfmt \x10\0\0\0\x01\0\x01\0\x40\x1f\0\0\x40\x1f\0\0\x01\0\x08\0data\0\x04\0\0${"\x80".repeat(1024)}`,
)}`;

const reload = () => undefined;

export default {
  title: "Media",
  samples: {
    pictures: {
      title: "Pictures: fitted, narrow, thumbnail",
      wide: true,
      draw: () => (
        <div className="kit-row">
          <MediaHolder source={drawPicture(300, 200)} width={300} height={200} hint="hills.png" />
          <MediaHolder source={drawPicture(90, 900)} width={90} height={900} hint="strip.png" />
          <MediaHolder
            thumbnail={drawPicture(120, 90)}
            width={1200}
            height={900}
            thumbnailWidth={120}
            thumbnailHeight={90}
            hint="thumbnail.png"
          />
          <MediaHolder source={drawPicture(160, 120)} hint="unknown-size.png" />
        </div>
      ),
    },
    loading: {
      title: "Loading",
      wide: true,
      draw: () => (
        <div className="kit-row">
          <MediaHolder status="loading" loadingText="正在载入…" width={240} height={160} />
          <MediaHolder
            status="loading"
            mediaType="video"
            loadingText="正在载入…"
            progress={42.7}
            width={240}
            height={160}
          />
          <MediaHolder status="loading" mediaType="audio" progress={80} width={200} height={60} />
          <MediaHolder status="loading" loadingText="Too long" maxWidth={100} />
        </div>
      ),
    },
    broken: {
      title: "Failed",
      wide: true,
      draw: () => (
        <div className="kit-row">
          <MediaHolder
            status="broken"
            brokenMessage="图片已过期"
            onRequestReload={reload}
            width={240}
            height={160}
          />
          <MediaHolder
            source="data:image/png,damaged"
            brokenMessage="图片已损坏"
            hint="damaged.png"
            width={240}
            height={160}
          />
          <MediaHolder mediaType="video" />
          <MediaHolder status="broken" onRequestReload={reload} width={120} height={48} />
        </div>
      ),
    },
    sound: {
      title: "Sound",
      draw: () => <MediaHolder mediaType="audio" source={SILENCE} hint="silence.wav" />,
    },
  },
} satisfies SampleSet;
