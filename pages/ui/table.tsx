import { Fragment, type ReactNode } from 'react';
import { classes } from './classes.ts';
import s from './table.module.css';

export type Column<Row> = {
  head: string;
  cell: (row: Row) => ReactNode;
  /** Amounts stand at the right, with their head. */
  number?: boolean;
  /** Keeps the cell on one line of at most so many pixels; a text is shown in full as its hint. */
  cut?: number;
  /** Lets a long text take a second line; it is at least so many pixels wide. */
  wrap?: number;
  /** Share of the table, such as "22%". */
  width?: string;
};

type TableProps<Row> = {
  columns: readonly Column<Row>[];
  rows: readonly Row[];
  rowKey: (row: Row) => string | number;
  isSelected?: (row: Row) => boolean;
  /** Pressing a row, or Enter on it, opens what it stands for. */
  onOpen?: (row: Row) => void;
  /** The last column, with its actions, stays in view while the rest scrolls sideways. */
  keepLast?: boolean;
  /** Lower rows. */
  dense?: boolean;
  /** Smaller text, for many columns. */
  fine?: boolean;
  /** What is open below a row, such as a short form. */
  under?: (row: Row) => ReactNode;
  /** Stands in place of the rows when there are none. */
  empty?: ReactNode;
  /** Without a border of its own, inside a panel. */
  bare?: boolean;
  className?: string;
};

/** A table whose head stays in view while its rows scroll. */
export function Table<Row>(props: TableProps<Row>) {
  const { columns, rows, rowKey, isSelected, onOpen, under, keepLast, dense, fine, empty, bare, className } = props;
  return (
    <div className={classes(s.box, className)} data-bare={bare || undefined}>
      <table
        className={s.table}
        data-keep-last={keepLast || undefined}
        data-dense={dense || undefined}
        data-fine={fine || undefined}
      >
        <thead>
          <tr>
            {columns.map(({ head, number, width }) => (
              <th key={head} data-number={number || undefined} style={{ width }}>
                {head}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((row) => {
            const open = under?.(row);
            return (
              <Fragment key={rowKey(row)}>
                <tr
                  aria-selected={isSelected?.(row)}
                  tabIndex={onOpen ? 0 : undefined}
                  onClick={onOpen && (() => onOpen(row))}
                  onKeyDown={onOpen && ((event) => event.key === 'Enter' && onOpen(row))}
                >
                  {columns.map((column) => (
                    <Cell key={column.head} column={column} row={row} />
                  ))}
                </tr>
                {open && (
                  <tr className={s.under}>
                    <td colSpan={columns.length}>{open}</td>
                  </tr>
                )}
              </Fragment>
            );
          })}
        </tbody>
      </table>
      {rows.length === 0 && empty}
    </div>
  );
}

function Cell<Row>({ column, row }: { column: Column<Row>; row: Row }) {
  const { cell, cut, wrap, number } = column;
  const content = cell(row);
  const hint = typeof content === 'string' ? content : undefined;
  return (
    <td
      className={cut ? 'cut' : undefined}
      style={{ maxWidth: cut, minWidth: wrap }}
      title={cut || wrap ? hint : undefined}
      data-number={number || undefined}
    >
      {wrap ? <span className={s.lines}>{content}</span> : content}
    </td>
  );
}
