/*
 * Provides the samples of avatars, each with a title and a `draw` function that renders one row.
 * The rows cover sizes, label lengths, badges, progress and the link variant, mostly with fixed
 * data.
 */
import AppAvatar from "./app-avatar";
import Avatar from "./avatar";
import ProgressAvatar from "./progress-avatar";
import { type SampleSet, useNames } from "./samples";

/**
 * Covers the three crowd levels, for example "A" with 0, "小明" with 1 and "王小明" with 2. The labels
 * also serve as keys, so each may occur only once.
 */
const LABELS = [
  "许",
  "A",
  "AB",
  "ABCD",
  "QA组",
  "小明",
  "王小明",
  "A B C",
  ":smile:",
  ":smile::cry:",
  "ABCDEFG",
];

/**
 * A component of its own because `useNames` is a hook, which a plain `draw` function may not call.
 * The first six names get the sizes in the list, any further ones 34 px.
 */
function People() {
  const names = useNames();
  return (
    <div className="kit-row">
      {names.map((name, index) => (
        <Avatar
          key={name}
          className="user-avatar -rounded-full"
          label={name.slice(0, 1)}
          skin={name}
          size={[34, 34, 30, 30, 24, 24][index] ?? 34}
        />
      ))}
    </div>
  );
}

export default {
  title: "Avatar",
  samples: {
    people: { title: "34, 30 and 24 px", draw: () => <People /> },
    labels: {
      title: "Letters fit the circle",
      draw: () => (
        <div className="kit-row">
          {LABELS.map((label) => (
            <Avatar
              key={label}
              className="user-avatar -rounded-full"
              label={label}
              skin={label}
              size={34}
            />
          ))}
        </div>
      ),
    },
    badges: {
      title: "Counts, icons, a picture that is missing",
      // The badge can be a number or a text. "mdi-robot" is recognised as an icon by its prefix,
      // and the last avatar falls back to the default error view.
      draw: () => (
        <div className="kit-row">
          <Avatar className="user-avatar -rounded-full" label="群" skin={3} size={34} badge={8} />
          <Avatar className="user-avatar -rounded-full" label="群" skin={5} size={34} badge="99+" />
          <Avatar auto="mdi-robot" size={34} iconSize={24} />
          <Avatar image="missing.png" size={34} />
        </div>
      ),
    },
    progress: {
      title: "Progress",
      // 49.9 and 50 lie on either side of the half.
      draw: () => (
        <div className="kit-row">
          {[0, 12, 49.9, 50, 64, 99].map((progress) => (
            <ProgressAvatar
              key={progress}
              className="file-icon kind-zip"
              icon="sprite-file-zip-large"
              size={34}
              progress={progress}
            />
          ))}
        </div>
      ),
    },
    apps: {
      title: "Applications",
      // The first avatar is an object that the badge is added to, the second a string that `auto`
      // sorts.
      draw: () => (
        <div className="kit-row">
          <AppAvatar avatar={{ icon: "mdi-calendar", skin: 2, size: 48 }} label="日程" badge={3} />
          <AppAvatar avatar="mdi-note-outline" label="笔记" onClick={() => undefined} />
        </div>
      ),
    },
  },
} satisfies SampleSet;
