import { Component, type ErrorInfo, isValidElement, type ReactNode } from "react";
import Button from "./button";
import { copyText, reloadWindow } from "./desktop";
import LateEmojiIcon from "./late-emoji-icon";

export interface ErrorBoundaryProps {
  children?: ReactNode;
  /** Shown instead of the default error panel. */
  fallbackComponent?: ReactNode;
}

interface ErrorBoundaryState {
  readonly hasError: boolean;
  readonly showError: boolean;
  readonly isHoverOverErrorInfo: boolean;
}

/** Returns a component's name, also of memoised components. */
function nameOfContent(content: ReactNode): string | undefined {
  if (!isValidElement(content) || typeof content.type === "string") return;
  const type: unknown = content.type;
  for (const candidate of [
    type,
    Reflect.get(Object(type), "type"),
    Reflect.get(Object(type), "render"),
  ]) {
    if (typeof candidate === "function") return candidate.name;
  }
  return;
}

const messageOf = (error: unknown): string =>
  error instanceof Error ? error.message : String(error);

/** Shows an error panel if its content fails to render. */
export default class ErrorBoundary extends Component<ErrorBoundaryProps, ErrorBoundaryState> {
  override state: ErrorBoundaryState = {
    hasError: false,
    showError: false,
    isHoverOverErrorInfo: false,
  };
  error: unknown = null;
  errorInfo: ErrorInfo | null = null;
  readonly componentName = nameOfContent(this.props.children);

  static getDerivedStateFromError(): Partial<ErrorBoundaryState> {
    return { hasError: true };
  }

  override componentDidCatch(error: unknown, errorInfo: ErrorInfo): void {
    this.error = error;
    this.errorInfo = errorInfo;
    console.group("╳ ErrorBoundary ╳", this.componentName ?? "");
    console.error(error);
    console.log(errorInfo.componentStack);
    console.groupEnd();
  }

  override render(): ReactNode {
    const { children, fallbackComponent } = this.props;
    const { hasError, showError, isHoverOverErrorInfo } = this.state;
    if (!hasError) return children;
    if (fallbackComponent !== undefined) return fallbackComponent;
    const message = messageOf(this.error);
    const stack = this.errorInfo?.componentStack ?? "";
    return (
      <div className="error-panel" role="alert">
        <LateEmojiIcon name=":cry:" className="error-panel-emoji" />
        <strong>Something went wrong</strong>
        {this.componentName && (
          <span className="muted">Error occurred in component {this.componentName}</span>
        )}
        <div className="error-panel-actions">
          <Button
            label="Learn More"
            aria-expanded={showError}
            onClick={() => this.setState({ showError: !showError })}
          />
          <Button label="Reload" className="primary" onClick={reloadWindow} />
        </div>
        {showError && (
          // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields
          <div
            role="group"
            // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, and the focus uncovers "Copy" as the pointer does
            tabIndex={0}
            className="error-panel-details user-selectable"
            onMouseEnter={() => this.setState({ isHoverOverErrorInfo: true })}
            onMouseLeave={() => this.setState({ isHoverOverErrorInfo: false })}
            onFocus={() => this.setState({ isHoverOverErrorInfo: true })}
          >
            <p>{message}</p>
            <pre>{stack}</pre>
            {isHoverOverErrorInfo && (
              <Button
                label="Copy"
                className="small"
                onClick={() => copyText(["Error:", message, "StackInfo:", stack].join("\n"))}
              />
            )}
          </div>
        )}
      </div>
    );
  }
}
