import { useQuery } from "@tanstack/react-query";
import { type HTMLAttributes, lazy, memo, Suspense, useId, useMemo, useRef, useState } from "react";
import Button from "@/components/button";
import Icon from "@/components/icon";
import Spinner from "@/components/spinner";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { NotificationMessage } from "@/core/im/chat-message/notification-message";
import {
  type ProjectItem,
  type ProjectNotice,
  readProjectNotice,
  toCardAddress,
} from "@/core/im/chat-message/project-notice";
import { CONTENT_MARK } from "@/core/ui/content-mark";
import { CodedError } from "@/utils/coded-error";
import { classes, isWebAddress } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import useReconnect from "@/views/common/use-reconnect";
import { WHEEL_SCRIPT } from "@/views/common/webview/wheel";
import { querySettings } from "@/views/conference/query-settings";
import SteadyBox from "./steady-box";

/** Few people open a page in a message. */
const WebView = lazy(() => import("@/views/common/webview"));

const APP = "kanvo-integrated";
/** Pages in the embedded mode leave room for a toolbar that the card doesn't have. */
const PAGE_STYLE = "body { background: #f8f8f8 } .krt-embed #main { top: 0 }";
const LABELS = { review: "accent", process: "primary", view: "" } as const;

const toAppLink = (page: string): string => `krt:openInApp/${APP}/${encodeURIComponent(page)}`;

/** The address is personal and only valid for a visit, so it isn't kept. */
function useEntryUrl(page: string) {
  const query = {
    ...querySettings,
    queryKey: ["cardEntryUrl", page],
    queryFn: async () => {
      const address = await chathistoryAPI.getCardEntryUrl(APP, page);
      if (!isWebAddress(address)) throw new CodedError("INVALID_URL");
      return address;
    },
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: 0,
  };
  const { data, error, refetch } = useQuery(query, chathistoryAPI.mainQueryClient);
  useReconnect(error !== null, () => void refetch());
  return { address: data, error };
}

/** The page of an item, inside the message. */
function ItemPage({ id, page }: { id: string; page: string }) {
  const [lang] = useLang();
  const box = useRef<HTMLDivElement>(null);
  const { address, error } = useEntryUrl(page);
  const spinner = <Spinner label={lang.string("common.loading")} />;
  return (
    <div id={id} ref={box} className="app-message-project-page">
      {error ? (
        <p role="alert">{lang.error(error)}</p>
      ) : address ? (
        <Suspense fallback={spinner}>
          <WebView
            src={address}
            insertCss={PAGE_STYLE}
            executeScript={WHEEL_SCRIPT}
            fluidWidth={() => box.current?.clientWidth ?? 0}
            showCondition="domReady"
            loadingContent={spinner}
            style={{ height: "auto" }}
          />
        </Suspense>
      ) : (
        spinner
      )}
    </div>
  );
}

interface ItemRowProps {
  item: ProjectItem;
  /** Where the name leads to. */
  url: string;
}

const ItemName = ({ item, url }: ItemRowProps) => (
  <>
    <span className="muted">{item.id}</span>
    <a className="text" href={url} title={item.name}>
      {item.name}
    </a>
  </>
);

function OnlyItem({ item, url }: ItemRowProps) {
  const [lang] = useLang();
  const [isOpen, setOpen] = useState(false);
  const id = useId();
  const page = toCardAddress(item.url);
  return (
    <div>
      <div className="app-message-project-item">
        <ItemName item={item} url={url || toAppLink(page)} />
        <Button
          className="plain small"
          icon={isOpen ? "chevron-double-up" : "chevron-double-down"}
          title={lang.string(
            isOpen ? "chat.message.clickToCollapse" : "chat.message.clickToExpand",
          )}
          aria-expanded={isOpen}
          aria-controls={isOpen ? id : undefined}
          onClick={() => setOpen(!isOpen)}
        />
      </div>
      {isOpen && (
        <SteadyBox>
          <ItemPage id={id} page={page} />
        </SteadyBox>
      )}
    </div>
  );
}

function Items({ items, url }: ProjectNotice) {
  const [only, ...others] = items;
  if (only && others.length === 0) return <OnlyItem item={only} url={url} />;
  return items.map((item, place) => (
    <div key={`${place} ${item.id}`} className="app-message-project-item">
      <ItemName item={item} url={toAppLink(item.url)} />
    </div>
  ));
}

export interface MessageContentKanvoNotificationProps extends HTMLAttributes<HTMLDivElement> {
  message: NotificationMessage;
}

/** Notification of the project management product about one or several items. */
function MessageContentKanvoNotification({
  message,
  className,
  ...rest
}: MessageContentKanvoNotificationProps) {
  const [lang] = useLang();
  const notice = useMemo(() => readProjectNotice(message), [message]);
  const { task, title, place, icon } = notice;
  return (
    <div
      {...rest}
      {...CONTENT_MARK}
      className={classes("app-message-content-box app-message-project", className)}
    >
      <header>
        <span className={classes("label", LABELS[task])}>
          {lang.string(`chat.message.notification.notify-handle-${task}`)}
        </span>
        <strong>{title}</strong>
      </header>
      {place && (
        <div className="app-message-project-place muted">
          <Icon name={icon} />
          <span className="text">{place}</span>
        </div>
      )}
      <Items {...notice} />
    </div>
  );
}

export default memo(MessageContentKanvoNotification);
