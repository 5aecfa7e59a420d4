/*
 * Provides the button samples: a grid that combines each kind with each state, and a row of links,
 * hover texts, skins and sizes.
 */
import Button from "./button";
import type { SampleSet } from "./samples";

/**
 * The class names are part of the keys and must differ. The last kind has no label, so its
 * `data-hint` becomes its accessible name.
 */
const KINDS = [
  { label: "确定", className: "primary -rounded" },
  { label: "复制日志", className: "-rounded" },
  { label: "取消", className: "gray x-outline -rounded" },
  { label: "退出", className: "danger x-outline -rounded" },
  { label: "仍要连接", className: "danger-pale text-danger -rounded" },
  { label: "分组", className: "plain -rounded", icon: "chevron-down" },
  { className: "iconbutton -rounded", icon: "sprite-sidebar", "data-hint": "侧边栏" },
];

/**
 * These serve as class names, apart from "disabled", which is passed as a property. Their number
 * must match the grid's columns.
 */
const STATES = ["", "hover", "pressed", "focus-ring", "disabled"];

export default {
  title: "Button",
  samples: {
    states: {
      title: "Normal, hover, pressed, focus, disabled",
      wide: true,
      // `flatMap` lists the states of one kind after another, so each row shows one kind: 7 kinds
      // with 5 states make 35 buttons.
      draw: () => (
        <div className="kit-grid" style={{ gridTemplateColumns: "repeat(5, max-content)" }}>
          {KINDS.flatMap((kind) =>
            STATES.map((state) => (
              <Button
                key={`${kind.className}-${state}`}
                {...kind}
                iconPosition={kind.label ? "right" : "left"}
                className={`${kind.className} ${state === "disabled" ? "" : state}`}
                disabled={state === "disabled"}
              />
            )),
          )}
        </div>
      ),
    },
    links: {
      title: "Links, hover text, skins",
      draw: () => (
        <div className="kit-row">
          <Button url="#/button" label="A link" icon="open-in-new" />
          <Button className="primary" label="已关注" hoverLabel="取消关注" />
          <Button label="Skin" skin={{ code: "Tavrix", pale: true, textTint: false }} />
          <Button className="small" label="Small" />
          <Button className="large primary" label="Large" />
        </div>
      ),
    },
  },
} satisfies SampleSet;
