import {
  arrow,
  autoUpdate,
  FloatingArrow,
  type FloatingArrowProps,
  FloatingFocusManager,
  flip,
  type OffsetOptions,
  offset,
  shift,
  useClick,
  useDismiss,
  useFloating,
  useInteractions,
  useRole,
} from "@floating-ui/react";
import { type MouseEvent, type ReactNode, useCallback, useRef, useState } from "react";
import { classes } from "@/utils/html-helper";
import { makeReachable } from "./pressable";

export interface FloatingPopoverProps {
  /** A click on it opens the box. */
  referenceNode?: ReactNode;
  floatingNode?: ReactNode;
  referenceClassName?: string;
  floatingClassName?: string;
  offsetValue?: OffsetOptions;
  useArrow?: boolean;
  arrowOptions?: Partial<Omit<FloatingArrowProps, "context" | "ref">>;
}

/** An element inside with `data-action="close"` closes the box. */
export default function FloatingPopover({
  referenceNode,
  floatingNode,
  referenceClassName,
  floatingClassName,
  offsetValue = 10,
  useArrow = true,
  arrowOptions = {},
}: FloatingPopoverProps) {
  const [isOpen, setIsOpen] = useState(false);
  const arrowElement = useRef<SVGSVGElement>(null);
  const { refs, floatingStyles, context } = useFloating({
    open: isOpen,
    onOpenChange: setIsOpen,
    strategy: "fixed",
    middleware: [
      offset(offsetValue),
      flip(),
      shift(),
      useArrow ? arrow({ element: arrowElement }) : null,
    ],
    whileElementsMounted: autoUpdate,
  });
  const { floating: role } = useRole(context);
  const { getReferenceProps, getFloatingProps } = useInteractions([
    useClick(context),
    useDismiss(context),
    // The holder's role is that of what stands in it.
    { floating: role },
  ]);
  const handleClick = ({ target }: MouseEvent) => {
    if (target instanceof HTMLElement && target.dataset.action === "close") setIsOpen(false);
  };
  const setReference = useCallback(
    (element: HTMLElement | null) => {
      refs.setReference(element);
      makeReachable(element, "button");
    },
    [refs.setReference],
  );
  return (
    <>
      <span ref={setReference} className={referenceClassName} {...getReferenceProps()}>
        {referenceNode}
      </span>
      {isOpen && (
        <FloatingFocusManager context={context} modal={false}>
          <div
            ref={refs.setFloating}
            className={classes("floating-node-container", floatingClassName)}
            style={floatingStyles}
            {...getFloatingProps({ onClick: handleClick })}
          >
            {floatingNode}
            {useArrow && <FloatingArrow ref={arrowElement} context={context} {...arrowOptions} />}
          </div>
        </FloatingFocusManager>
      )}
    </>
  );
}
