import { Component, createRef, type ReactNode } from "react";
import ErrorBoundary from "@/components/error-boundary";
import Spinner from "@/components/spinner";
import { isPromise } from "@/utils/promise";
import type { LayerContent } from "./layer-props";

interface LoadedContentProps {
  content: LayerContent;
  /** Shown if loading the content fails. */
  failView: ReactNode;
  /** Shown while the content is loading; true shows a spinner. */
  loadingView: ReactNode;
}

interface LoadedContentState {
  readonly isLoading: boolean;
  readonly shown: ReactNode;
}

const isReady = (content: LayerContent): content is ReactNode =>
  typeof content !== "function" && !isPromise(content);

/** Content of a layer, which can be loaded asynchronously. Errors don't affect the layer itself. */
export default class LoadedContent extends Component<LoadedContentProps, LoadedContentState> {
  override state: LoadedContentState = isReady(this.props.content)
    ? { isLoading: false, shown: this.props.content }
    : { isLoading: true, shown: null };

  #latestLoad: symbol | null = null;
  readonly #boundary = createRef<ErrorBoundary>();
  /** Number of failed contents. Each new content needs a new error boundary. */
  #failures = 0;

  /** @param finish called after every load with the content that is then shown */
  load(content: LayerContent, finish: (shown: ReactNode) => void): void {
    const load = Symbol("load");
    this.#latestLoad = load;
    const present = (shown: ReactNode) => {
      // Newer content was loaded in the meantime.
      if (this.#latestLoad !== load) {
        finish(shown);
        return;
      }
      if (shown !== this.state.shown && this.#boundary.current?.state.hasError) this.#failures++;
      this.setState({ isLoading: false, shown }, () => finish(shown));
    };
    const result = typeof content === "function" ? content() : content;
    if (!isPromise(result)) {
      present(result as ReactNode);
      return;
    }
    this.setState({ isLoading: true, shown: null });
    (result as Promise<ReactNode>).then(present, (error: unknown) => {
      console.warn("The content of a layer could not be loaded.", error);
      present(this.props.failView);
    });
  }

  override render(): ReactNode {
    const { isLoading, shown } = this.state;
    const { loadingView } = this.props;
    const waiting = loadingView === true ? <Spinner /> : loadingView;
    return (
      <ErrorBoundary key={this.#failures} ref={this.#boundary}>
        {isLoading ? waiting : shown}
      </ErrorBoundary>
    );
  }
}
