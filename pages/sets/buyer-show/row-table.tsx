/*
 * Lays out the rows of a batch as a table whose cells edit in place. Each row is first joined with
 * its number and with whether it can still be edited; the column builders then turn that entry
 * into cell props. Changes and removals go to the page by row id, and the new rows come back as
 * props.
 */
import { Trash2 } from 'lucide-react';
import { useCallback } from 'react';
import { useLatest } from '../../forms/use-latest.ts';
import { IconButton, isMeantClick, Table } from '../../ui/index.ts';
import s from './batch-page.module.css';
import { type BuyerShowBatchRow, isRowOpen, isWritten, lacksType, type RowChanges } from './batch-rows.ts';
import { RowPhoto, RowState, RowText } from './row-cells.tsx';
import type { ShowTexts } from './show-choices.ts';

type RowTableProps = {
  rows: readonly BuyerShowBatchRow[];
  locked: boolean;
  /** A start was refused for missing types: their fields are marked. */
  wantsTypes: boolean;
  onChange: (id: string, changes: RowChanges) => void;
  onRemove: (id: string) => void;
};

/** The products of a batch. What can't be changed any more reads as text. */
export function RowTable({ rows, locked, wantsTypes, onChange, onRemove }: RowTableProps) {
  const latestChange = useLatest(onChange);
  // Keeps one identity while the page passes a new handler at each render, and looks up the newest
  // one when called. Passing the handler straight on would redraw all memoized cells at each
  // keystroke.
  const change = useCallback((id: string, changes: RowChanges) => latestChange()(id, changes), [latestChange]);
  // The number is the place in the list, not part of the row: when row 2 of 3 is removed, the
  // third is labelled 2. Changes therefore go by id.
  const entries = rows.map((row, index) => ({ row, number: index + 1, isOpen: !locked && isRowOpen(row) }));
  type Entry = (typeof entries)[number];

  const cellOf = ({ row, number, isOpen }: Entry, label: string) => ({
    ...{ id: row.id, label: `${label} ${number}`, isOpen },
    onChange: change,
  });
  const textColumn = (name: keyof ShowTexts, head: string, width: string, placeholder = '') => ({
    ...{ head, width },
    // Only the type column can be marked as missing, and only after a start was refused for it.
    cell: (entry: Entry) => (
      <RowText
        {...cellOf(entry, head)}
        name={name}
        text={entry.row[name]}
        placeholder={placeholder}
        isMissing={wantsTypes && name === 'category' && lacksType(entry.row)}
      />
    ),
  });
  const photoColumn = (name: 'productFile' | 'referenceFile', head: string, hint: string) => ({
    head,
    cell: (entry: Entry) => <RowPhoto {...cellOf(entry, head)} name={name} file={entry.row[name]} hint={hint} />,
  });
  return (
    <Table
      fine
      className={s.rows}
      columns={[
        photoColumn('productFile', '商品图', '替换商品图'),
        photoColumn('referenceFile', '参考图', '参考图（可选）'),
        textColumn('productName', '商品名称', '20%'),
        textColumn('category', '商品类型', '14%', '必填'),
        textColumn('scene', '场景说明', '26%', '可选，留空使用批量说明'),
        { head: '状态', width: '21%', cell: ({ row }) => <RowState status={row.status} message={row.message} /> },
        {
          head: '',
          // Being open is not enough: a row that can still be edited but has another status than
          // the initial one keeps its place.
          cell: ({ row, isOpen }) =>
            isOpen &&
            row.status === '待生成' && (
              <IconButton
                icon={Trash2}
                label="移除此行"
                size="xs"
                // Quick clicks meet the next rows.
                onClick={() => (isMeantClick() || !isWritten(row)) && onRemove(row.id)}
              />
            ),
        },
      ]}
      rows={entries}
      rowKey={({ row }) => row.id}
    />
  );
}
