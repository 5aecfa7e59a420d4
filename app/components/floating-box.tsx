/** Shared code of tooltips and popovers: position, arrow and keyboard access. */
import {
  arrow,
  autoUpdate,
  FloatingArrow,
  type FloatingArrowProps,
  type FloatingContext,
  flip,
  type OffsetOptions,
  offset,
  shift,
  type UseFloatingOptions,
  useFloating,
} from "@floating-ui/react";
import {
  type AriaRole,
  type ReactNode,
  type RefObject,
  useCallback,
  useRef,
  useState,
} from "react";
import { makeReachable } from "./pressable";

export interface FloatingBoxProps {
  referenceNode?: ReactNode;
  floatingNode?: ReactNode;
  referenceClassName?: string;
  floatingClassName?: string;
  useArrow?: boolean;
  arrowOptions?: Partial<Omit<FloatingArrowProps, "context" | "ref">>;
}

interface BoxOptions extends Pick<UseFloatingOptions, "placement" | "strategy"> {
  distance: OffsetOptions;
  hasArrow: boolean;
  /** Role of the reference's wrapper, if the reference itself can't be focused. */
  referenceRole?: AriaRole;
}

export function useFloatingBox({ distance, hasArrow, referenceRole, ...options }: BoxOptions) {
  const [isOpen, setIsOpen] = useState(false);
  const arrowElement = useRef<SVGSVGElement>(null);
  const { refs, floatingStyles, context } = useFloating({
    ...options,
    open: isOpen,
    onOpenChange(open, event, reason) {
      setIsOpen(open);
      // Otherwise, the key also closes the dialog around the box.
      if (reason === "escape-key") event?.preventDefault();
    },
    middleware: [
      offset(distance),
      flip(),
      shift(),
      hasArrow ? arrow({ element: arrowElement }) : null,
    ],
    whileElementsMounted: autoUpdate,
  });
  const setReference = useCallback(
    (element: HTMLElement | null) => {
      refs.setReference(element);
      makeReachable(element, referenceRole);
    },
    [refs.setReference, referenceRole],
  );
  const { setFloating } = refs;
  return { isOpen, setIsOpen, context, floatingStyles, arrowElement, setReference, setFloating };
}

interface BoxArrowProps extends Partial<Omit<FloatingArrowProps, "context" | "ref">> {
  context: FloatingContext;
  element: RefObject<SVGSVGElement | null>;
}

export const BoxArrow = ({ element, ...rest }: BoxArrowProps) => (
  <FloatingArrow ref={element} fill="var(--surface-raised)" {...rest} />
);
