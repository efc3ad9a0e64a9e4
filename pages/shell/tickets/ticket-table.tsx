/*
 * Lists the tickets in a table and reports the one that is opened. It holds no state: the rows,
 * the selection and the result of the last reading come in as props.
 */
import { LifeBuoy } from 'lucide-react';
import { type Column, Empty, Path, Table, Tag } from '../../ui/index.ts';
import type { TicketView } from './ticket-view.ts';
import s from './tickets.module.css';

const columns: Column<TicketView>[] = [
  { head: '工单号', cell: ({ shownNumber }) => <Path className="code">{shownNumber}</Path>, cut: 72, width: '14%' },
  { head: '类型', cell: ({ type }) => type },
  { head: '标题', cell: ({ title }) => title, cut: 80, width: '30%' },
  { head: '状态', cell: ({ status }) => <Tag>{status}</Tag> },
  { head: '最新回复时间', cell: ({ repliedAt }) => <span className="num muted">{repliedAt}</span>, wrapsLate: true },
  { head: '管理员回复摘要', cell: ({ summary }) => summary, cut: 72, width: '26%' },
];

type TicketTableProps = {
  /** Undefined while they are read for the first time. */
  tickets: readonly TicketView[] | undefined;
  /**
   * Chooses the title of the empty table, so a failed reading isn't taken for an account without
   * tickets.
   */
  isUnread: boolean;
  /**
   * Compared by identity, so a row is marked only if this is the same object as in `tickets`.
   */
  selected: TicketView | undefined;
  onOpen: (ticket: TicketView) => void;
};

export function TicketTable({ tickets, isUnread, selected, onOpen }: TicketTableProps) {
  // Missing tickets become no rows, while `loading` still tells the two apart. A ticket without a
  // number is keyed by its position here.
  const rows = tickets ?? [];
  return (
    <Table
      fine
      className={s.table}
      columns={columns}
      rows={rows}
      rowKey={(ticket) => ticket.number || rows.indexOf(ticket)}
      isSelected={(ticket) => ticket === selected}
      onOpen={onOpen}
      loading={!tickets}
      empty={<Empty icon={LifeBuoy} title={isUnread ? '未能读取工单。' : '暂无工单。'} />}
    />
  );
}
