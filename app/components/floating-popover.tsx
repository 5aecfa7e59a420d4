import {
  FloatingFocusManager,
  type OffsetOptions,
  useClick,
  useDismiss,
  useInteractions,
  useRole,
} from "@floating-ui/react";
import { type MouseEvent, useId } from "react";
import { classes } from "@/utils/html-helper";
import { BoxArrow, type FloatingBoxProps, useFloatingBox } from "./floating-box";

export interface FloatingPopoverProps extends FloatingBoxProps {
  offsetValue?: OffsetOptions;
}

/** A box that opens when its reference is clicked. Elements with `data-action="close"` close it. */
export default function FloatingPopover({
  referenceNode,
  floatingNode,
  referenceClassName,
  floatingClassName,
  offsetValue = 10,
  useArrow = true,
  arrowOptions,
}: FloatingPopoverProps) {
  const referenceId = useId();
  const box = useFloatingBox({
    distance: offsetValue,
    hasArrow: useArrow,
    strategy: "fixed",
    referenceRole: "button",
  });
  const { context } = box;
  const { floating: role } = useRole(context);
  const { getReferenceProps, getFloatingProps } = useInteractions([
    useClick(context),
    useDismiss(context),
    // The role belongs to the content, not to the wrapper.
    { floating: role },
  ]);
  const handleClick = ({ target }: MouseEvent) => {
    if (target instanceof Element && target.closest("[data-action=close]")) box.setIsOpen(false);
  };
  return (
    <>
      <span
        ref={box.setReference}
        id={referenceId}
        className={referenceClassName}
        {...getReferenceProps()}
      >
        {referenceNode}
      </span>
      {box.isOpen && (
        <FloatingFocusManager context={context} modal={false}>
          <div
            ref={box.setFloating}
            className={classes("floating-node-container", floatingClassName)}
            style={box.floatingStyles}
            {...getFloatingProps({
              onClick: handleClick,
              "aria-labelledby": referenceId,
            })}
          >
            {floatingNode}
            {useArrow && (
              <BoxArrow element={box.arrowElement} context={context} {...arrowOptions} />
            )}
          </div>
        </FloatingFocusManager>
      )}
    </>
  );
}
