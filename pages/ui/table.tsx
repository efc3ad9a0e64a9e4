import { ArrowDownUp } from 'lucide-react';
import { Fragment, type ReactNode } from 'react';
import { classes } from './classes.ts';
import { Icon } from './icon.tsx';
import { Skeleton } from './progress.tsx';
import s from './table.module.css';

export type Column<Row> = {
  head: string;
  cell: (row: Row) => ReactNode;
  /** Amounts stand at the right, with their head. */
  number?: boolean;
  /**
   * Keeps the cell on one line of at most so many pixels; a text is shown in full as its hint. With a `width` these are the
   * fewest, and the column takes its share where there is room.
   */
  cut?: number;
  /** Lets a long text take a second line; it is at least so many pixels wide. */
  wrap?: number;
  /** Takes a second line only in a narrow window. */
  wrapsLate?: boolean;
  /** Share of the table, such as "22%". */
  width?: string;
  /** Pressing the head sorts by this column. */
  onSort?: () => void;
  /** The rows stand in the order of this column. */
  sorted?: 'asc' | 'desc' | undefined;
};

type TableProps<Row> = {
  columns: readonly Column<Row>[];
  rows: readonly Row[];
  rowKey: (row: Row) => string | number;
  isSelected?: (row: Row) => boolean;
  /** Pressing a row, or Enter on it, opens what it stands for. */
  onOpen?: (row: Row) => void;
  /** The last column, with its actions, stays in view while the rest scrolls sideways; with 2 the last two, of a word each. */
  keepLast?: boolean | 2;
  /** Higher rows, for small pictures. */
  tall?: boolean;
  /** Lower rows. */
  dense?: boolean;
  /** Smaller text, for many columns. */
  fine?: boolean;
  /** What is open below a row, such as a short form. */
  under?: (row: Row) => ReactNode;
  /** Stands in place of the rows when there are none. */
  empty?: ReactNode;
  /** The rows are being read: that there are none would be a guess. */
  loading?: boolean;
  /** Without a border of its own, inside a panel. */
  bare?: boolean;
  className?: string;
};

/** A table whose head stays in view while its rows scroll. */
export function Table<Row>(props: TableProps<Row>) {
  const {
    columns,
    rows,
    rowKey,
    isSelected,
    onOpen,
    under,
    keepLast,
    tall,
    dense,
    fine,
    empty,
    loading,
    bare,
    className,
  } = props;
  return (
    <div className={classes(s.box, className)} data-bare={bare || undefined}>
      <table
        className={s.table}
        data-keep-last={keepLast || undefined}
        data-tall={tall || undefined}
        data-dense={dense || undefined}
        data-fine={fine || undefined}
      >
        <thead>
          <tr>
            {columns.map((column) => (
              <Head key={column.head} column={column} />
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
      {rows.length === 0 && (loading ? <RowsToCome /> : empty)}
    </div>
  );
}

function RowsToCome() {
  return (
    <div className={s.toCome}>
      <Skeleton />
      <Skeleton />
      <Skeleton />
    </div>
  );
}

const orders = { asc: 'ascending', desc: 'descending' } as const;

function Head<Row>({ column }: { column: Column<Row> }) {
  const { head, number, width, onSort, sorted } = column;
  return (
    <th data-number={number || undefined} style={{ width }} aria-sort={sorted && orders[sorted]}>
      {onSort ? (
        <button type="button" className={s.sort} onClick={onSort}>
          {head}
          {sorted ? <b>{sorted === 'asc' ? '升' : '降'}</b> : <Icon of={ArrowDownUp} size={12} />}
        </button>
      ) : (
        head
      )}
    </th>
  );
}

function Cell<Row>({ column, row }: { column: Column<Row>; row: Row }) {
  const { cell, cut, wrap, wrapsLate, width, number } = column;
  const content = cell(row);
  const hint = typeof content === 'string' ? content : undefined;
  return (
    <td
      className={cut ? 'cut' : undefined}
      style={cut && width ? { maxWidth: 0, minWidth: cut } : { maxWidth: cut, minWidth: wrap }}
      title={cut || wrap ? hint : undefined}
      data-number={number || undefined}
      data-wraps-late={wrapsLate}
    >
      {wrap ? <span className={classes('two-lines', s.lines)}>{content}</span> : content}
    </td>
  );
}
