import { classes } from "@/utils/html-helper";
import Avatar, { type AvatarProps } from "./avatar";

export interface ProgressAvatarProps extends AvatarProps {
  /** In percent. */
  progress?: number | null;
  hideOnComplete?: boolean;
}

const DEGREES_PER_PERCENT = 3.6;
const turn = (degrees: number) => ({ transform: `rotate(${degrees}deg)` });

/** Two shaded halves that uncover the completed part clockwise. */
function ProgressRing({ progress }: { progress: number }) {
  const degrees = Math.floor(progress) * DEGREES_PER_PERCENT;
  const isPastHalf = progress >= 50;
  return (
    <div
      className={classes("circle-progress", { "circle-progress-full": progress >= 100 })}
      aria-hidden
    >
      <div className="circle-progress-right">{!isPastHalf && <div style={turn(degrees)} />}</div>
      <div className="circle-progress-left">
        <div style={turn(isPastHalf ? degrees - 180 : 0)} />
      </div>
    </div>
  );
}

export default function ProgressAvatar({
  progress,
  hideOnComplete = true,
  className,
  children,
  ...rest
}: ProgressAvatarProps) {
  const isHidden = !progress || (hideOnComplete && progress >= 100);
  return (
    <Avatar {...rest} className={classes("circle-progress-wrapper", className)}>
      {!isHidden && <ProgressRing progress={progress} />}
      {children}
    </Avatar>
  );
}
