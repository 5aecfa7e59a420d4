import { useQuery } from "@tanstack/react-query";
import { useAtom, useAtomValue } from "jotai";
import { useEffect, useState } from "react";
import Icon from "@/components/icon";
import Spinner from "@/components/spinner";
import { events } from "@/core/events";
import { MainQueryClient } from "@/core/query-client";
import useLang from "@/views/common/use-lang";
import useReconnect from "@/views/common/use-reconnect";
import { querySettings } from "@/views/conference/query-settings";
import {
  type ConferencePage,
  type ConferencePager,
  getConferenceByCondition,
} from "@/views/conference-app/conference-app-api";
import ConferenceAppCard from "@/views/conference-app/conference-app-card";
import {
  conferenceAppGridStateAtom,
  conferenceAppGridUpdateAtom,
} from "@/views/conference-app/grid-state";
import ConferenceAppGridHeader from "./grid-header";

const FIRST_PAGER: ConferencePager = { pageID: 1, recPerPage: 9, recTotal: 9 };

export interface ConferenceAppGridProps {
  /** Account to which the meetings belong. */
  identify: string;
  /** The list is updated when the page is shown again. */
  isShown: boolean;
}

function useConferences({ identify, isShown }: ConferenceAppGridProps) {
  const [state, setState] = useAtom(conferenceAppGridStateAtom);
  const { type, createByMe, pageID, recPerPage } = state;
  const updates = useAtomValue(conferenceAppGridUpdateAtom);
  const query = {
    ...querySettings,
    queryKey: [
      "getConferenceByCondition",
      ...[type, createByMe, pageID, recPerPage],
      ...[identify, updates],
    ],
    queryFn: () => getConferenceByCondition(state),
    enabled: isShown,
  };
  const { data, isError, isFetching, refetch } = useQuery(query, MainQueryClient);
  const reload = (): void => void refetch();
  useReconnect(isError, reload);
  useEffect(() => {
    const id = events.on("conference.app.grid.update", () => void refetch());
    return () => {
      events.off(id);
    };
  }, [refetch]);

  const [lastPager, setLastPager] = useState(FIRST_PAGER);
  const pager = data?.pager ?? lastPager;
  if (pager !== lastPager) setLastPager(pager);
  const lastPage = Math.ceil(pager.recTotal / pager.recPerPage);
  // True if the last page has become empty, for example after its only meeting was removed.
  const isBeyond = data?.conferences.length === 0 && lastPage > 0 && pager.pageID > lastPage;
  useEffect(() => {
    if (isBeyond) setState((last) => ({ ...last, pageID: lastPage }));
  }, [isBeyond, lastPage, setState]);
  return { data, isError, isLoading: isFetching, pager, reload };
}

interface ConferencesProps {
  page: ConferencePage | undefined;
  isError: boolean;
  isLoading: boolean;
}

function Conferences({ page, isError, isLoading }: ConferencesProps) {
  const [lang] = useLang();
  if (isLoading) return <Spinner className="app-conference-grid-state" />;
  if (isError) {
    return (
      <div className="note app-conference-grid-state" role="alert">
        <Icon name="cloud-alert-outline" />
        {lang.string("error.HTTP_STATUS_500")}
      </div>
    );
  }
  if (!page || page.conferences.length === 0) {
    return (
      <div className="note app-conference-grid-state">
        <Icon name="video-outline" />
        {lang.string("conference.app.search.noData")}
      </div>
    );
  }
  return (
    <div className="app-conference-grid scrollbar-hover">
      {page.conferences.map((conference) => (
        <ConferenceAppCard key={conference.number} conference={conference} autoWidth />
      ))}
    </div>
  );
}

/** List of the user's meetings, shown page by page. */
export default function ConferenceAppGrid(props: ConferenceAppGridProps) {
  const { data, isError, isLoading, pager, reload } = useConferences(props);
  return (
    <>
      <ConferenceAppGridHeader pager={pager} onRefresh={reload} />
      <Conferences page={data} isError={isError} isLoading={isLoading} />
    </>
  );
}
