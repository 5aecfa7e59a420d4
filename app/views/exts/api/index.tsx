import { type ReactNode, useEffect, useState } from "react";
import Button from "@/components/button";
import Icon from "@/components/icon";
import ListItem from "@/components/list-item";
import replaceable from "@/components/replaceable";
import SearchControl from "@/components/search-control";
import SelectBox from "@/components/select-box";
import SplitPane from "@/components/split-pane";
import config from "@/config";
import { getCurrentUser } from "@/core/profile";
import { getExtensionAPINameSetByPermissions } from "@/exts/extension-api";
import platform from "@/platform";
import { appendStyleFile, classes } from "@/utils/html-helper";
import { isRecord } from "@/utils/is-record";
import { toFileAddress } from "@/utils/url-helper";
import useLang from "@/views/common/use-lang";
import ExtensionApiDetail, { ApiText, KindIcon, NoPermissionIcon } from "./api-detail";
import {
  type ApiItem,
  type ApiLabel,
  type ApiReference,
  NO_REFERENCE,
  readReference,
  type SortKey,
  searchItems,
  sortItems,
} from "./api-items";
import "./api.css";

type GroupType = "module" | "level";
type SortType = `${SortKey}-${"asc" | "desc"}`;

const pathOf = (...names: readonly string[]): string =>
  localAPI.pathJoin(platform.modules.buildIn.buildInPath, ...names);

/** Returns the names that the server allows the user, in lower case. */
const getPermittedNames = (): ReadonlySet<string> => {
  const names = getExtensionAPINameSetByPermissions(getCurrentUser()?.permissions, false);
  return new Set([...names].map((name) => name.toLowerCase()));
};

/** The file is only read when the view opens. */
function useReference(): ApiReference {
  const [reference, setReference] = useState(NO_REFERENCE);
  useEffect(() => {
    let isWanted = true;
    const load = async (): Promise<void> => {
      const file = await platform.modules.fs.readJson(pathOf("api.json"));
      if (!isWanted || !isRecord(file)) return;
      const read = readReference(file, getPermittedNames());
      setReference(read);
      console.collapse("Api Data", "greenBg", String(file.version), "greenPale");
      console.log({ ...read, createTime: file.createTime });
      console.groupEnd();
    };
    load().catch(console.error);
    appendStyleFile(toFileAddress(pathOf("ts-icons", "style.css")), "ts-icons");
    return () => {
      isWanted = false;
    };
  }, []);
  return reference;
}

interface ChoiceProps {
  title: ReactNode;
  count: number;
  isCurrent: boolean;
  onClick: () => void;
  subtitle?: string;
  actions?: ReactNode;
}

/** A module or level. Those without entries are left out. */
function Choice({ title, count, isCurrent, subtitle, ...rest }: ChoiceProps) {
  if (count === 0) return null;
  return (
    <ListItem
      {...rest}
      className={isCurrent ? "active" : undefined}
      title={
        <div className="title">
          {title} <small className="muted">{count}</small>
        </div>
      }
      subtitle={subtitle}
    />
  );
}

interface LabelGroupProps {
  label: ApiLabel;
  isFirst: boolean;
  children: ReactNode;
}

function LabelGroup({ label, isFirst, children }: LabelGroupProps) {
  const [lang] = useLang();
  // Other groups can become the first one during a search, but stay as they are.
  const [isOpen] = useState(isFirst);
  return (
    <details open={isOpen}>
      <summary>
        <Icon name="chevron-right" />
        <strong>{lang.string(`exts.api.category.${label.id}`, label.id)}</strong>
        <small className="muted">{label.title}</small>
      </summary>
      {children}
    </details>
  );
}

interface ApiRowProps {
  api: ApiItem;
  isCurrent: boolean;
  groupType: GroupType;
  onClick: () => void;
}

function ApiRow({ api, isCurrent, groupType, onClick }: ApiRowProps) {
  const [lang] = useLang();
  const { name, path, type, level, title, hasPermission } = api;
  return (
    <ListItem
      className={isCurrent ? "active" : undefined}
      aria-current={isCurrent || undefined}
      onClick={onClick}
      icon={<KindIcon type={type} />}
      title={
        <div className="title">
          {groupType === "level" ? `${path}.${name}` : name}
          {!hasPermission && <NoPermissionIcon />}
        </div>
      }
      subtitle={
        <div className="subtitle">
          <span className="label">{lang.string(`ext.api.type.${type}`, "")}</span>
          {groupType === "module" && <span className="label">L{level}</span>}
          <span className="text">
            <ApiText text={title} />
          </span>
        </div>
      }
    />
  );
}

/** Reference of everything that extensions can use. */
function AppExtensionApi({ className }: { className?: string }) {
  const [lang] = useLang();
  const reference = useReference();
  const { items, labels, modules, levels } = reference;
  const [groupType, setGroupType] = useState<GroupType>("module");
  const [sortType, setSortType] = useState<SortType>("name-asc");
  const [search, setSearch] = useState("");
  /** A module or level to which the search is limited. */
  const [filter, setFilter] = useState<string | number>();
  const [chosenModule, setModule] = useState<string>();
  const [level, setLevel] = useState(0);
  const [chosenApi, setApi] = useState<ApiItem>();

  const module = chosenModule ?? modules[0]?.path;
  const placeOf = (item: ApiItem) => (groupType === "module" ? item.path : item.level);
  const current =
    chosenApi ?? items.find(({ path, type }) => path === modules[0]?.path && type === "function");
  const place = search ? filter : groupType === "module" ? module : level;
  const [sortKey, direction] = sortType.split("-") as [SortKey, string];
  const found = sortItems(
    searchItems(items, search).filter((item) => place === undefined || placeOf(item) === place),
    sortKey,
    direction === "desc",
  );

  const count = (of: string | number): number =>
    (search ? found : items).filter((item) => placeOf(item) === of).length;
  const choose = (choice: string | number): void => {
    if (search) setFilter(choice);
    else if (typeof choice === "number") setLevel(choice);
    else setModule(choice);
  };
  const changeSearch = (text: string): void => {
    setSearch(text.trim());
    setFilter(undefined);
  };
  const changeGroupType = (type: string): void => {
    setGroupType(type === "level" ? "level" : "module");
    setFilter(undefined);
  };
  const changeSortType = (type: string): void => {
    setSortType(type as SortType);
    setFilter(undefined);
  };

  const nameOfPlace = (of: string | number): string => (typeof of === "number" ? `L${of}` : of);
  const heading =
    groupType === "level" ? `L${level}` : modules.find(({ path }) => path === module)?.title;
  const shownLabels = labels.filter((label) => label.modules.some(({ path }) => count(path) > 0));
  const sortKeys: readonly SortKey[] = groupType === "module" ? ["name", "level"] : ["name"];
  const { "exts.manualUrl": manual } = config.ui;

  return (
    <div className={classes("app-api", className)}>
      <header>
        <strong>{lang.string("exts.api.label")}</strong>
        <SearchControl
          placeholder={lang.string("ext.api.searchBox.placeholder")}
          onSearchChange={changeSearch}
        />
        <Icon name="mdi-view-day" />
        <SelectBox
          value={groupType}
          onChange={changeGroupType}
          selectProps={{ "aria-label": lang.string("common.groupBy") }}
          options={(["module", "level"] as const).map((value) => ({
            value,
            label: `${lang.string("common.groupBy")}：${lang.string(`ext.api.groupType.${value}`)}`,
          }))}
        />
        <Icon name={direction === "desc" ? "mdi-sort-descending" : "mdi-sort-ascending"} />
        <SelectBox
          value={sortType}
          onChange={changeSortType}
          selectProps={{ "aria-label": lang.string("common.sortBy") }}
          options={sortKeys.flatMap((key) =>
            (["asc", "desc"] as const).map((order) => ({
              value: `${key}-${order}`,
              label: `${lang.string("common.sortBy")}: ${lang.string(`ext.api.sortType.${key}`)} ${order === "asc" ? "↑" : "↓"}`,
            })),
          )}
        />
      </header>
      <SplitPane
        key={groupType}
        minSize={groupType === "module" ? 250 : 200}
        maxSize={600}
        pane1ClassName="app-api-places"
      >
        <nav className="list">
          {manual && (
            <Button
              className="plain small"
              icon="book-open-page-variant-outline"
              url={manual}
              label={lang.string("ext.api.developLink")}
            />
          )}
          <h2>{lang.string("ext.api.extensionApi")}</h2>
          {groupType === "module"
            ? shownLabels.map((label, index) => (
                <LabelGroup key={label.id} label={label} isFirst={index === 0}>
                  {label.modules.map(({ path, title, hasPermission }) => (
                    <Choice
                      key={path}
                      title={path}
                      subtitle={title}
                      count={count(path)}
                      isCurrent={path === module}
                      actions={!hasPermission && <NoPermissionIcon />}
                      onClick={() => choose(path)}
                    />
                  ))}
                </LabelGroup>
              ))
            : levels.map((each) => (
                <Choice
                  key={each}
                  title={nameOfPlace(each)}
                  count={count(each)}
                  isCurrent={each === level}
                  onClick={() => choose(each)}
                />
              ))}
        </nav>
        <SplitPane minSize={360} maxSize={600} pane1ClassName="app-api-entries">
          <div className="list">
            <h2>
              {search ? lang.string("ext.api.searchResult") : heading}
              {filter !== undefined && (
                <Button
                  className="small"
                  icon="close"
                  iconPosition="right"
                  label={nameOfPlace(filter)}
                  onClick={() => setFilter(undefined)}
                />
              )}
            </h2>
            {search && found.length === 0 && (
              <p className="muted">{lang.string("ext.api.search.noData")}</p>
            )}
            {found.map((api) => (
              <ApiRow
                key={api.id}
                api={api}
                isCurrent={api === current}
                groupType={groupType}
                onClick={() => setApi(api)}
              />
            ))}
          </div>
          <div className="app-api-page">{current && <ExtensionApiDetail api={current} />}</div>
        </SplitPane>
      </SplitPane>
    </div>
  );
}

export default replaceable("views/exts/AppExtensionApi", AppExtensionApi);
