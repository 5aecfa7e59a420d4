import { useAtom } from "jotai";
import Button from "@/components/button";
import Checkbox from "@/components/checkbox";
import Pager from "@/components/pager";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import type { ConferencePager } from "@/views/conference-app/conference-app-api";
import {
  type ConferenceAppGridState,
  conferenceAppGridStateAtom,
} from "@/views/conference-app/grid-state";

const TYPES = ["immediate", "scheduled"] as const;

export interface ConferenceAppGridHeaderProps {
  pager: ConferencePager;
  onRefresh: () => void;
}

export default function ConferenceAppGridHeader({
  pager: { pageID, recPerPage, recTotal },
  onRefresh,
}: ConferenceAppGridHeaderProps) {
  const [lang] = useLang();
  const [state, setState] = useAtom(conferenceAppGridStateAtom);
  const change = (changes: Partial<ConferenceAppGridState>): void =>
    setState({ ...state, pageID: 1, ...changes });
  return (
    <div className="app-conference-grid-header">
      <div className="app-conference-tabs">
        {TYPES.map((type) => (
          <button
            key={type}
            type="button"
            className={classes({ active: type === state.type })}
            aria-pressed={type === state.type}
            onClick={() => change({ type, createByMe: false })}
          >
            {lang.string(`conference.app.${type}`)}
          </button>
        ))}
      </div>
      <Checkbox
        checked={state.createByMe}
        label={lang.string("conference.app.createByMe")}
        onChange={(createByMe) => change({ createByMe })}
      />
      <Button
        className="plain small"
        icon="mdi-refresh"
        label={lang.string("common.refresh")}
        onClick={onRefresh}
      />
      <Pager
        page={pageID}
        recPerPage={recPerPage}
        recTotal={recTotal}
        pageTotal={Math.ceil(recTotal / recPerPage)}
        showFirstLast
        hintClass="hint--bottom-left"
        onPageChange={(chosen) => change({ pageID: chosen })}
      />
    </div>
  );
}
