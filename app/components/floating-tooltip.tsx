import {
  arrow,
  autoUpdate,
  FloatingArrow,
  type FloatingArrowProps,
  flip,
  type OffsetOptions,
  offset as offsetBy,
  type Placement,
  shift,
  useDismiss,
  useFloating,
  useFocus,
  useHover,
  useInteractions,
  useRole,
} from "@floating-ui/react";
import { type ReactNode, useCallback, useRef, useState } from "react";
import { makeReachable } from "./pressable";

export interface FloatingTooltipProps {
  /** The pointer over it, or the focus on it, opens the box. */
  referenceNode?: ReactNode;
  floatingNode?: ReactNode;
  placement?: Placement;
  offset?: OffsetOptions;
  useArrow?: boolean;
  arrowOptions?: Partial<Omit<FloatingArrowProps, "context" | "ref">>;
  referenceClassName?: string;
  floatingClassName?: string;
}

export default function FloatingTooltip({
  referenceNode,
  floatingNode,
  placement = "top",
  offset = 4,
  useArrow = true,
  arrowOptions = {},
  referenceClassName,
  floatingClassName,
}: FloatingTooltipProps) {
  const [isOpen, setIsOpen] = useState(false);
  const arrowElement = useRef<SVGSVGElement>(null);
  const { refs, floatingStyles, context } = useFloating({
    open: isOpen,
    onOpenChange: setIsOpen,
    placement,
    middleware: [
      offsetBy(offset),
      flip(),
      shift(),
      useArrow ? arrow({ element: arrowElement }) : null,
    ],
    whileElementsMounted: autoUpdate,
  });
  const { getReferenceProps, getFloatingProps } = useInteractions([
    useHover(context, { move: false }),
    useFocus(context),
    useDismiss(context),
    useRole(context, { role: "tooltip" }),
  ]);
  const setReference = useCallback(
    (element: HTMLElement | null) => {
      refs.setReference(element);
      makeReachable(element);
    },
    [refs.setReference],
  );
  return (
    <>
      <span ref={setReference} className={referenceClassName} {...getReferenceProps()}>
        {referenceNode}
      </span>
      {isOpen && (
        <div
          ref={refs.setFloating}
          className={floatingClassName}
          style={floatingStyles}
          {...getFloatingProps()}
        >
          {floatingNode}
          {useArrow && <FloatingArrow ref={arrowElement} context={context} {...arrowOptions} />}
        </div>
      )}
    </>
  );
}
