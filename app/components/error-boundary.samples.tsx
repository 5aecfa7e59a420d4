import ErrorBoundary from "./error-boundary";
import type { SampleSet } from "./samples";

function BrokenMessage(): never {
  throw new Error("This sample throws while it is drawn.");
}

export default {
  title: "Error boundary",
  samples: {
    panel: {
      title: "A control that throws",
      draw: () => (
        <ErrorBoundary>
          <BrokenMessage />
        </ErrorBoundary>
      ),
    },
  },
} satisfies SampleSet;
