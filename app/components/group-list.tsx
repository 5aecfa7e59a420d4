import {
  Component,
  Fragment,
  type HTMLAttributes,
  isValidElement,
  type ReactNode,
  useMemo,
  useState,
} from "react";
import config from "@/config";
import { classes } from "@/utils/html-helper";
import { formatString } from "@/utils/string-helper";
import { growingRows } from "./growing-rows";
import Heading, { type HeadingProps } from "./heading";
import { type IconContent, renderIcon } from "./icon";
import ListItem from "./list-item";
import { pressable } from "./pressable";

const START_PAGE_SIZE = Number(config.ui["page.start.size"]) || 20;
const MORE_PAGE_SIZE = Number(config.ui["page.more.size"]) || 20;

export interface ItemGroup<Item = object> {
  readonly list?: readonly (Item | ItemGroup<Item>)[] | null | undefined;
  /** Always open. Has a heading only if it has a title. */
  readonly root?: boolean;
  readonly title?: ReactNode | HeadingProps;
  readonly expand?: boolean | undefined;
  readonly className?: string | undefined;
  readonly type?: string | undefined;
  readonly key?: string | number | undefined;
  readonly id?: string | number | undefined;
}

type Entry<Item> = Item | ItemGroup<Item>;

export interface GroupListProps<Item = object>
  extends Omit<HTMLAttributes<HTMLDivElement>, "title"> {
  group: ItemGroup<Item>;
  headingCreator?: ((group: ItemGroup<Item>, list: GroupList<Item>) => ReactNode) | undefined;
  /** True if every entry is a group. */
  checkIsGroup?: true | ((entry: Entry<Item>) => boolean) | undefined;
  itemCreator?: ((item: Item, index: number) => ReactNode) | undefined;
  /** Return undefined to omit an entry. */
  itemConverter?:
    | ((entry: Entry<Item>, index: number) => Entry<Item> | null | undefined | false)
    | undefined;
  onExpandChange?: ((expanded: boolean, group: ItemGroup<Item>) => void) | undefined;
  defaultExpand?: boolean | ((group: ItemGroup<Item>, list: GroupList<Item>) => boolean);
  /** If false, only the icon in the heading opens and closes a group. */
  toggleWithHeading?: boolean;
  /** Closes all groups temporarily. They reopen afterwards. */
  forceCollapse?: boolean;
  /** Only shows groups with entries, and no single items. */
  hideEmptyGroup?: boolean;
  collapseIcon?: IconContent;
  expandIcon?: IconContent;
  startPageSize?: number;
  morePageSize?: number;
  /** 0 shows all entries. */
  defaultPage?: number;
  /** "{0}" is replaced with the number of hidden entries. */
  showMoreText?: string;
  rootClassName?: string;
}

interface GroupListState {
  readonly expand: boolean;
}

const DEFAULTS = {
  defaultExpand: true,
  toggleWithHeading: true,
  forceCollapse: false,
  hideEmptyGroup: true,
  collapseIcon: "chevron-right",
  expandIcon: "chevron-down",
  startPageSize: START_PAGE_SIZE,
  morePageSize: MORE_PAGE_SIZE,
  defaultPage: 1,
  showMoreText: "",
};

const listOf = (entry: object): readonly unknown[] | undefined => {
  const list: unknown = Reflect.get(entry, "list");
  return Array.isArray(list) ? list : undefined;
};

function isGroup<Item>(
  entry: Entry<Item>,
  checkIsGroup: GroupListProps<Item>["checkIsGroup"],
): entry is ItemGroup<Item> {
  if (checkIsGroup) return checkIsGroup === true || checkIsGroup(entry);
  const record = Object(entry);
  return Reflect.get(record, "type") === "group" || Boolean(Reflect.get(record, "list"));
}

function keyOf(entry: object, index: number): string | number {
  const key: unknown = Reflect.get(entry, "key") ?? Reflect.get(entry, "id");
  return typeof key === "string" || typeof key === "number" ? key : `#${index}`;
}

/** Renders an item as a list item. */
function renderPlainItem(item: object): ReactNode {
  const { id: _id, key: _key, list: _list, ...fields } = item as Record<string, unknown>;
  return <ListItem {...fields} />;
}

/** Returns the properties that nested groups inherit. */
function inheritedProps<Item>(props: GroupListProps<Item>): Omit<GroupListProps<Item>, "group"> {
  return {
    itemCreator: props.itemCreator,
    itemConverter: props.itemConverter,
    className: props.className,
    headingCreator: props.headingCreator,
    checkIsGroup: props.checkIsGroup,
    onExpandChange: props.onExpandChange,
    ...Object.fromEntries(Object.keys(DEFAULTS).map((name) => [name, Reflect.get(props, name)])),
  };
}

function renderEntry<Item>(
  raw: Entry<Item>,
  index: number,
  props: GroupListProps<Item>,
): ReactNode {
  const entry = props.itemConverter ? props.itemConverter(raw, index) : raw;
  if (!entry) return null;
  if (props.hideEmptyGroup && !listOf(Object(entry))?.length) return null;
  // Items of different types can have the same id.
  const key = keyOf(Object(entry), index);
  if (isGroup(entry, props.checkIsGroup)) {
    return <GroupList key={`group ${key}`} {...inheritedProps(props)} group={entry} />;
  }
  const view = props.itemCreator ? props.itemCreator(entry, index) : renderPlainItem(Object(entry));
  const ownKey = isValidElement(view) ? view.key : null;
  return <Fragment key={`item ${ownKey ?? key}`}>{view}</Fragment>;
}

/** Returns the number of entries up to a page; page 0 shows all. */
function countOnPage<Item>(total: number, page: number, props: GroupListProps<Item>): number {
  const { startPageSize = START_PAGE_SIZE, morePageSize = MORE_PAGE_SIZE } = props;
  return page === 0 ? total : Math.min(total, startPageSize + (page - 1) * morePageSize);
}

function renderMore(hidden: number, text: string | undefined, onMore: (() => void) | null) {
  return (
    <ListItem
      key="more"
      icon="chevron-double-down"
      className="-items-center item muted"
      title={<small className="title small">{text ? formatString(text, hidden) : "..."}</small>}
      onClick={() => onMore?.()}
    />
  );
}

interface GroupEntriesProps<Item> {
  list: readonly Entry<Item>[];
  /** Properties of the surrounding group. */
  props: GroupListProps<Item>;
  startPage: number;
  onPageChange: (page: number) => void;
}

/** Entries of an open group. Loading more only renders the new ones. */
function GroupEntries<Item>({ list, props, startPage, onPageChange }: GroupEntriesProps<Item>) {
  const [page, setPage] = useState(startPage);
  const rows = useMemo(
    () => growingRows((index) => renderEntry(list[index] as Entry<Item>, index, props)),
    [list, props],
  );
  const shown = countOnPage(list.length, page, props);
  const showMore = () => {
    setPage(page + 1);
    onPageChange(page + 1);
  };
  return (
    <>
      {rows(shown)}
      {shown < list.length && renderMore(list.length - shown, props.showMoreText, showMore)}
    </>
  );
}

/** A tree of collapsible groups. Long groups are loaded in pages. */
export default class GroupList<Item = object> extends Component<
  GroupListProps<Item>,
  GroupListState
> {
  static readonly defaultProps = DEFAULTS;

  /** Renders the groups, the items and the "show more" row of a level. */
  static render<Item>(
    list: readonly Entry<Item>[],
    properties: Omit<GroupListProps<Item>, "group">,
    page = 0,
    onMore: (() => void) | null = null,
  ): ReactNode[] {
    const props = { ...DEFAULTS, ...properties, group: {} };
    const shown = countOnPage(list.length, page, props);
    const views = list.slice(0, shown).map((entry, index) => renderEntry(entry, index, props));
    return shown < list.length
      ? [...views, renderMore(list.length - shown, props.showMoreText, onMore)]
      : views;
  }

  override state: GroupListState = { expand: this.#startsExpanded() };

  /** The last page shown, kept while the group is closed. */
  #page = this.props.defaultPage ?? DEFAULTS.defaultPage;

  get isExpand(): boolean {
    return Boolean(this.props.group.root) || (!this.props.forceCollapse && this.state.expand);
  }

  toggle(
    expand = !this.state.expand,
    callback?: (expanded: boolean, group: ItemGroup<Item>) => void,
  ): void {
    this.setState({ expand }, () => {
      this.props.onExpandChange?.(expand, this.props.group);
      callback?.(expand, this.props.group);
    });
  }

  expand(callback?: (expanded: boolean, group: ItemGroup<Item>) => void): void {
    this.toggle(true, callback);
  }

  collapse(callback?: (expanded: boolean, group: ItemGroup<Item>) => void): void {
    this.toggle(false, callback);
  }

  readonly handleHeadingClick = (): void => this.toggle();

  #startsExpanded(): boolean {
    const { group, defaultExpand = true } = this.props;
    if (group.expand !== undefined) return group.expand;
    return typeof defaultExpand === "function" ? defaultExpand(group, this) : defaultExpand;
  }

  #renderHeading(): ReactNode {
    const { group, headingCreator, toggleWithHeading, expandIcon, collapseIcon } = this.props;
    const { title } = group;
    if (group.root && !title) return null;
    if (headingCreator) return headingCreator(group, this);
    if (!title || isValidElement(title)) return title || null;
    if (typeof title === "object") return <Heading {...(title as HeadingProps)} />;
    const icon = renderIcon(this.isExpand ? expandIcon : collapseIcon);
    const onClick = this.handleHeadingClick;
    const button = {
      ...pressable<HTMLElement>({ onClick }, "button"),
      "aria-expanded": this.isExpand,
    };
    return toggleWithHeading ? (
      // biome-ignore lint/a11y/noStaticElementInteractions: its title is the button
      <header className={classes("heading group-toggle", group.className)} onClick={onClick}>
        {icon}
        <div className="title" {...button}>
          {title}
        </div>
      </header>
    ) : (
      <header className={classes("heading", group.className)}>
        <span {...{ ...button, onClick, "aria-label": String(title) }}>{icon}</span>
        <div className="title">{title}</div>
      </header>
    );
  }

  #renderList(): ReactNode {
    const { list } = this.props.group;
    if (!list || !this.isExpand) return null;
    return (
      <GroupEntries
        list={list}
        props={this.props}
        startPage={this.#page}
        onPageChange={(page) => {
          this.#page = page;
        }}
      />
    );
  }

  override render(): ReactNode {
    const {
      group,
      headingCreator: _headingCreator,
      checkIsGroup: _checkIsGroup,
      itemCreator: _itemCreator,
      itemConverter: _itemConverter,
      onExpandChange: _onExpandChange,
      defaultExpand: _defaultExpand,
      toggleWithHeading: _toggleWithHeading,
      forceCollapse: _forceCollapse,
      hideEmptyGroup: _hideEmptyGroup,
      collapseIcon: _collapseIcon,
      expandIcon: _expandIcon,
      startPageSize: _startPageSize,
      morePageSize: _morePageSize,
      defaultPage: _defaultPage,
      showMoreText: _showMoreText,
      className,
      rootClassName,
      children,
      ...rest
    } = this.props;
    return (
      <div
        {...rest}
        className={classes(
          "list",
          className,
          this.isExpand ? "is-expand" : "is-collapse",
          group.root ? ["group-list-root", rootClassName] : "app-group-list group-list",
        )}
      >
        {this.#renderHeading()}
        {this.#renderList()}
        {children}
      </div>
    );
  }
}
