import Button from "./button";
import { showContextMenu } from "./context-menu";
import FloatingPopover from "./floating-popover";
import FloatingTooltip from "./floating-tooltip";
import { showMessager } from "./messager";
import { showAlert, showConfirm, showModal, showPrompt } from "./modal";
import { showPopover } from "./popover";
import type { SampleSet } from "./samples";

const TOASTS = [
  { type: "success", icon: "check-circle", text: "已复制" },
  { type: "info", icon: "information", text: "正在发送到 3 个会话…" },
  { type: "warning", icon: "alert", text: "不支持上传文件夹" },
  { type: "danger", icon: "alert", text: "当前处于离线状态，无法发送消息" },
];

const MENU = [
  { label: "回复", icon: "reply-outline", click: () => undefined },
  { label: "仅管理员", checked: true, click: () => undefined },
  "-",
  { label: "置顶", icon: "pin", disabled: true },
  { label: "退出讨论组", icon: "exit-to-app", className: "text-danger", click: () => undefined },
];

const tell = (answer: unknown) =>
  showMessager(`Answer: ${JSON.stringify(answer)}`, { autoHide: 2000, backdrop: false });

function BrokenContent(): never {
  throw new Error("The content of this dialog throws.");
}

export default {
  title: "Layers",
  samples: {
    dialogs: {
      title: "Dialogs",
      draw: () => (
        <div className="kit-row">
          <Button
            label="Dialog"
            onClick={() =>
              showModal({
                id: "kit-dialog",
                title: "退出讨论组",
                style: { width: "19rem" },
                content: (
                  <div className="kit-column">
                    退出“8.2 发布协调”后，你将不再收到其中的消息，需要成员邀请才能重新加入。
                    <Button
                      label="Menu"
                      onClick={(event) =>
                        showContextMenu(
                          { direction: "below-left", triggerElement: event.currentTarget },
                          MENU,
                        )
                      }
                    />
                  </div>
                ),
                actions: [{ type: "submit", label: "退出" }, { type: "cancel" }],
              })
            }
          />
          <Button label="Alert" onClick={() => showAlert("网络连接已断开。")} />
          <Button label="Question" onClick={() => showConfirm("确定删除这条消息吗？").then(tell)} />
          <Button
            label="Prompt"
            onClick={() =>
              showPrompt("讨论组名称", "发布协调", { onSubmit: (text) => text !== "" }).then(tell)
            }
          />
          <Button
            label="Broken"
            onClick={() => showModal({ title: "Broken", content: <BrokenContent /> })}
          />
        </div>
      ),
    },
    toasts: {
      title: "Toasts",
      draw: () => (
        <div className="kit-row">
          {TOASTS.map(({ type, icon, text }) => (
            <Button
              key={type}
              label={type}
              onClick={() => showMessager(text, { id: "kit-toast", type, icon })}
            />
          ))}
          <Button
            label="With a body and an action"
            onClick={() =>
              showMessager("新版本", {
                content: "重新启动后生效。",
                icon: "download",
                position: "bottom-right",
                backdrop: false,
                actions: [{ label: "重新启动", click: () => false }],
              })
            }
          />
        </div>
      ),
    },
    menus: {
      title: "Menus",
      draw: () => (
        <div className="kit-row">
          <Button
            label="Menu"
            icon="chevron-down"
            iconPosition="right"
            onClick={(event) =>
              showContextMenu(
                { direction: "below-left", triggerElement: event.currentTarget, offsetY: 4 },
                MENU,
              )
            }
          />
          <Button
            label="Right click"
            onContextMenu={(event) => {
              event.preventDefault();
              showContextMenu({ x: event.clientX, y: event.clientY }, MENU);
            }}
          />
        </div>
      ),
    },
    popovers: {
      title: "Popovers and hints",
      draw: () => (
        <div className="kit-row">
          {["top", "right", "bottom", "left"].map((placement) => (
            <Button
              key={placement}
              label={placement}
              onClick={(event) =>
                showPopover(
                  { target: event.currentTarget, placement },
                  <>
                    <strong>字号</strong>
                    <p className="muted small">影响所有会话中的文字。</p>
                  </>,
                  { height: 70 },
                )
              }
            />
          ))}
          <Button icon="format-size" data-hint="调整字号" />
          <FloatingPopover
            referenceNode={<Button label="Settings" />}
            floatingNode={<Button label="Close" data-action="close" />}
          />
          <FloatingTooltip
            referenceNode={<Button icon="help-circle-outline" aria-label="Help" />}
            floatingNode="会议中的所有人都能听到。"
            floatingClassName="floating-node-container"
          />
        </div>
      ),
    },
  },
} satisfies SampleSet;
