/*
 * Builds the columns of the history table. A column finds its text by the place of its head in
 * historyHeads, so the `cells` of a row must stand in that same order. The last column stands
 * apart: it holds the button that saves a row's results again.
 */
import { publicText } from '../../core/api/error-texts/customer-message.ts';
import { Button, type Column, Path } from '../../ui/index.ts';
import { StatusBadge } from '../status-badge.tsx';
import { type HistoryRow, historyHeads } from './history-rows.ts';

type Head = (typeof historyHeads)[number];

const textOf = ({ cells }: HistoryRow, head: Head) => cells[historyHeads.indexOf(head)] ?? '';

/**
 * `look` is spread last, so a `cell` given there replaces the plain text.
 */
const column = (head: Head, look: Partial<Column<HistoryRow>> = {}): Column<HistoryRow> => ({
  head,
  cell: (row) => textOf(row, head),
  ...look,
});

export const historyColumns = (savingKey: string, resave: (row: HistoryRow) => void): Column<HistoryRow>[] => [
  column('任务名称', { cut: 100, width: '20%' }),
  column('工作区', { cut: 112 }),
  column('输出张数', { number: true }),
  column('操作人', { cut: 100 }),
  column('消耗点数', { number: true, wrap: 92 }),
  column('状态', { cell: (row) => <StatusBadge>{textOf(row, '状态')}</StatusBadge> }),
  column('输出目录', { cell: (row) => <Path>{textOf(row, '输出目录')}</Path>, cut: 84, width: '11%' }),
  column('任务日志', { cell: (row) => publicText(textOf(row, '任务日志')), wrap: 120 }),
  {
    head: '操作',
    cell: (row) => (
      <Button kind="quiet" size="xs" busy={row.key === savingKey && '保存中'} onClick={() => resave(row)}>
        重新保存
      </Button>
    ),
  },
];
