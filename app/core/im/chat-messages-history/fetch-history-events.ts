/** Events for the download of complete histories, so that other requests can wait for it. */
import { type ChannelSubscriptionId, EventChannel } from "@/utils/event-channel";

export const EVENT_HISTORY_START = Symbol("history-start");
export const EVENT_HISTORY_PROGRESS = Symbol("history-progress");
export const EVENT_HISTORY_FINISH = Symbol("history-finish");

export interface HistoryFetchTask {
  readonly chats: readonly string[];
  /** Older messages are omitted. 0 means no limit. In milliseconds. */
  readonly startDate: number;
  readonly recPerPage: number;
  /** In percent. */
  progress: number;
  isFetching: boolean;
}

const channel = new EventChannel({ delayTime: 0 });
let isAborted = false;

type Listener = (task: HistoryFetchTask) => unknown;
type ProgressListener = (progress: number, task: HistoryFetchTask) => unknown;

const subscribe = (event: symbol, listener: unknown): ChannelSubscriptionId =>
  channel.subscribe(event, listener as (...args: readonly unknown[]) => unknown);

export const getFetchingChannel = (): EventChannel => channel;

export const onStartFetchingHistory = (listener: Listener): ChannelSubscriptionId =>
  subscribe(EVENT_HISTORY_START, listener);

export const onFinishFetchingHistory = (listener: Listener): ChannelSubscriptionId =>
  subscribe(EVENT_HISTORY_FINISH, listener);

export const onFetchingHistoryProgress = (listener: ProgressListener): ChannelSubscriptionId =>
  subscribe(EVENT_HISTORY_PROGRESS, listener);

/** Subscribes to start, progress and finish. */
export const onFetchingHistory = (
  listener: (...args: readonly unknown[]) => unknown,
): ChannelSubscriptionId => channel.subscribeAny(listener);

export const offFetchingHistoryEvent = (...ids: readonly ChannelSubscriptionId[]): void => {
  channel.unsubscribe(ids);
};

/** Stops the download before its next page. */
export const abortSyncHistory = (): void => {
  isAborted = true;
};

export const getAbortSyncSignal = (): boolean => isAborted;

export const resetAbortSyncSignal = (): void => {
  isAborted = false;
};
