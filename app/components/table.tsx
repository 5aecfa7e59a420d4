/*
 * Draws a table from a list of column descriptions and a list of rows. Each column picks or
 * renders a value from the row, and the column's `dataIndex` also serves as its React key, so it
 * must be unique in the table. Sorting is left to the caller: a header click only reports the
 * column, and the caller passes back ordered rows and a new `sortedColumn`. Until there is data,
 * placeholder rows fill the body.
 */
import {
  type HTMLAttributes,
  isValidElement,
  type MouseEvent,
  type ReactElement,
  type ReactNode,
} from "react";
import type { Lang } from "@/core/lang";
import { useLang } from "@/core/lang/lang-context";
import { classes } from "@/utils/html-helper";
import Icon from "./icon";
import { pressable } from "./pressable";

export const SortDirection = { asc: "asc", desc: "desc" } as const;

export interface TableColumn<Row> {
  /** Key of the language table. */
  title: string;
  /** Field of a row that the column shows. */
  dataIndex: string;
  canSort?: boolean;
  align?: "left" | "center" | "right";
  /**
   * Replaces the lookup of `dataIndex`, and gets the whole row so that a cell can combine several
   * fields.
   */
  render?: (row: Row, lang: Lang) => ReactNode;
}

export interface TableRow {
  readonly key: string | number;
}

export interface TableProps<Row extends TableRow> extends HTMLAttributes<HTMLTableElement> {
  columns: readonly TableColumn<Row>[];
  /**
   * Null and undefined mean that the rows aren't known yet and show placeholders; an empty array
   * means that there are none.
   */
  dataSource?: readonly Row[] | null | undefined;
  loading?: boolean;
  /** Number of placeholder rows shown while loading. */
  defaultRows?: number;
  /** Column and direction, such as "name_asc". */
  sortedColumn?: string | undefined;
  onHeaderClick?: ((dataIndex: string) => void) | undefined;
  onRow?: {
    onClick?: (event: MouseEvent<HTMLElement>, row: Row) => void;
    onContextMenu?: (event: MouseEvent<HTMLElement>, row: Row) => void;
  };
  onCell?: {
    onClick?: (event: MouseEvent<HTMLElement>, row: Row, column: TableColumn<Row>) => void;
    onContextMenu?: (event: MouseEvent<HTMLElement>, row: Row, column: TableColumn<Row>) => void;
  };
  /** A text, or an element that renders a table row. */
  noDataElement?: string | ReactElement | undefined;
}

const ALIGNMENTS = new Set<unknown>(["left", "center", "right"]);
const PLACEHOLDER_HEIGHT = 26;

/**
 * A missing or unknown alignment becomes `align-left`.
 */
const alignClass = (align: unknown): string =>
  `align-${ALIGNMENTS.has(align) ? String(align) : "left"}`;

const range = (count: number): number[] => Array.from({ length: count }, (_, index) => index);

/** Returns the sort icon and the `aria-sort` value of a column. */
function sortStateOf(dataIndex: string, sortedColumn: string | undefined) {
  // "name_asc" becomes "name" and "asc". Without a sorted column both are undefined, so no column
  // matches.
  const [sortedIndex, direction] = sortedColumn?.split("_") ?? [];
  if (sortedIndex !== dataIndex)
    return { icon: "mdi-unfold-more-horizontal", sort: "none" } as const;
  // Anything but "asc" after the underscore counts as descending.
  return direction === SortDirection.asc
    ? ({ icon: "mdi-chevron-up", sort: "ascending" } as const)
    : ({ icon: "mdi-chevron-down", sort: "descending" } as const);
}

export default function Table<Row extends TableRow>({
  columns,
  dataSource,
  loading = false,
  defaultRows = 10,
  sortedColumn,
  onHeaderClick,
  onRow,
  onCell,
  noDataElement,
  className,
  ...rest
}: TableProps<Row>) {
  const [lang] = useLang();

  const renderHeader = ({ title, dataIndex, canSort, align }: TableColumn<Row>) => {
    const text = lang.string(title, title);
    if (!canSort) {
      return (
        <th key={dataIndex} className={alignClass(align)}>
          {text}
        </th>
      );
    }
    const { icon, sort } = sortStateOf(dataIndex, sortedColumn);
    // The handler sits on the header cell, so a press of the inner button, by mouse or keyboard,
    // bubbles up to it and is reported once.
    return (
      <th
        key={dataIndex}
        className={classes(alignClass(align), "sortable")}
        aria-sort={sort}
        onClick={() => onHeaderClick?.(dataIndex)}
      >
        <button type="button">
          {text}
          <Icon name={icon} />
        </button>
      </th>
    );
  };

  // The cast doesn't check anything: without `render`, the field itself must be something React
  // can draw, so a plain object needs a `render` function.
  const renderCell = (row: Row, column: TableColumn<Row>) => {
    const content = column.render
      ? column.render(row, lang)
      : (Reflect.get(row, column.dataIndex) as ReactNode);
    // Without a caller's handler `onClick` stays undefined, while `onContextMenu` is always a
    // function. These events bubble, so a cell's handler runs before the one of its row.
    const cell = {
      onClick:
        onCell?.onClick &&
        ((event: MouseEvent<HTMLElement>) => onCell.onClick?.(event, row, column)),
      onContextMenu: (event: MouseEvent<HTMLElement>) =>
        onCell?.onContextMenu?.(event, row, column),
    };
    return (
      <td key={column.dataIndex} className={alignClass(column.align)}>
        <div {...cell} {...pressable<HTMLElement>(cell, "button")}>
          {content}
        </div>
      </td>
    );
  };

  const renderRow = (row: Row) => {
    const line = {
      onClick: onRow?.onClick && ((event: MouseEvent<HTMLElement>) => onRow.onClick?.(event, row)),
      onContextMenu: (event: MouseEvent<HTMLElement>) => onRow?.onContextMenu?.(event, row),
    };
    return (
      <tr key={row.key} {...line} {...pressable<HTMLElement>(line, "row")}>
        {columns.map((column) => renderCell(row, column))}
      </tr>
    );
  };

  const renderBody = (): ReactNode => {
    // `loading` wins over existing rows, which are hidden until it ends.
    if (loading || !dataSource) {
      return range(defaultRows).map((row) => (
        <tr key={row}>
          {columns.map(({ dataIndex }) => (
            <td key={dataIndex}>
              <div className="loading-holder-line" style={{ height: PLACEHOLDER_HEIGHT }} />
            </td>
          ))}
        </tr>
      ));
    }
    // An empty list without `noDataElement` leaves the body empty.
    if (dataSource.length > 0 || !noDataElement) return dataSource.map(renderRow);
    // An element goes straight into `tbody`, so it must bring its own `tr`; a text gets a row and
    // a cell across all columns.
    if (isValidElement(noDataElement)) return noDataElement;
    return (
      <tr>
        <td colSpan={columns.length} className="align-center muted">
          {noDataElement}
        </td>
      </tr>
    );
  };

  return (
    <table {...rest} className={classes("table table-component", className)} aria-busy={loading}>
      <thead>
        <tr>{columns.map(renderHeader)}</tr>
      </thead>
      <tbody>{renderBody()}</tbody>
    </table>
  );
}
