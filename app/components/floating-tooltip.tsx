import {
  type OffsetOptions,
  type Placement,
  useDismiss,
  useFocus,
  useHover,
  useInteractions,
  useRole,
} from "@floating-ui/react";
import { BoxArrow, type FloatingBoxProps, useFloatingBox } from "./floating-box";

export interface FloatingTooltipProps extends FloatingBoxProps {
  placement?: Placement;
  offset?: OffsetOptions;
}

/** A box that opens while its reference is hovered or focused. */
export default function FloatingTooltip({
  referenceNode,
  floatingNode,
  placement = "top",
  offset = 4,
  useArrow = true,
  arrowOptions,
  referenceClassName,
  floatingClassName,
}: FloatingTooltipProps) {
  const box = useFloatingBox({ distance: offset, hasArrow: useArrow, placement });
  const { context } = box;
  const { getReferenceProps, getFloatingProps } = useInteractions([
    useHover(context, { move: false }),
    useFocus(context),
    useDismiss(context),
    useRole(context, { role: "tooltip" }),
  ]);
  return (
    <>
      <span ref={box.setReference} className={referenceClassName} {...getReferenceProps()}>
        {referenceNode}
      </span>
      {box.isOpen && (
        <div
          ref={box.setFloating}
          className={floatingClassName}
          style={box.floatingStyles}
          {...getFloatingProps()}
        >
          {floatingNode}
          {useArrow && <BoxArrow element={box.arrowElement} context={context} {...arrowOptions} />}
        </div>
      )}
    </>
  );
}
