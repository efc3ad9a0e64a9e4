/*
 * Lists the sub-accounts in a table, with the limit form under at most one edited key. The edit
 * button sets or clears that key, the table shows the form below the row that matches it, and the
 * form clears it again on closing. Removal is not done here: the record is handed to onRemove. The
 * result of useSubaccounts is passed on to the form, so its saves change the same list.
 */
import { useState } from 'react';
import { Badge, type BadgeState, Button, ButtonRow, type Column, Table } from '../../../ui/index.ts';
import { LimitForm } from './limit-form.tsx';
import {
  isSubaccountInactive,
  type SubaccountRecord,
  subaccountIdOf,
  subaccountLogin,
  subaccountName,
  subaccountPermissionText,
  subaccountPointLimitText,
  subaccountRemainingPointsText,
  subaccountStatusText,
  subaccountUsedPointsText,
} from './subaccount-texts.ts';
import s from './subaccounts.module.css';
import type { Subaccounts } from './use-subaccounts.ts';

type SubaccountListProps = Subaccounts & { onRemove: (record: SubaccountRecord) => void };

/**
 * The login stands in for a missing id. The key is '' when the record has neither, and code that
 * compares keys has to allow for that.
 */
const keyOf = (record: SubaccountRecord) => subaccountIdOf(record) || subaccountLogin(record);

/**
 * Looked up by the displayed text, so a change of wording in subaccountStatusText has to be made
 * here too. A text not listed, such as '已停用', gets the state 'cancelled'.
 */
const badgeStates = new Map<string, BadgeState>([
  ['正常', 'done'],
  ['状态待确认', 'none'],
]);

export function SubaccountList({ onRemove, ...subaccounts }: SubaccountListProps) {
  const { list, loading, isUnread, mayManage } = subaccounts;
  // A failed read also leaves the first list empty, and must not pass for having no sub-accounts.
  const nobody = isUnread ? '未能读取子账号' : '暂无子账号';
  // The key of the row being edited; '' while none is.
  const [editedKey, setEditedKey] = useState('');
  /** Another one may have been opened while this one was saved. */
  const closeForm = (key: string) => setEditedKey((edited) => (edited === key ? '' : edited));

  const columns: Column<SubaccountRecord>[] = [
    { head: '子账号', cell: (record) => <Who record={record} />, cut: 320 },
    { head: '总额度', cell: subaccountPointLimitText, number: true },
    { head: '已用', cell: subaccountUsedPointsText, number: true },
    { head: '剩余', cell: subaccountRemainingPointsText, number: true },
    { head: '状态', cell: (record) => <Status text={subaccountStatusText(record)} /> },
    {
      head: '操作',
      cell(record) {
        const key = keyOf(record);
        // Without an id a request could not name the account. Disabled and deleted accounts stay
        // in the list but can be neither edited nor removed.
        const disabled = !mayManage || !subaccountIdOf(record) || isSubaccountInactive(record);
        return (
          <ButtonRow>
            <Button
              kind="quiet"
              size="xs"
              disabled={disabled}
              aria-expanded={key !== '' && key === editedKey}
              onClick={() => setEditedKey(key === editedKey ? '' : key)}
            >
              编辑
            </Button>
            <Button kind="quiet" size="xs" danger disabled={disabled} onClick={() => onRemove(record)}>
              删除
            </Button>
          </ButtonRow>
        );
      },
    },
  ];

  // A row with neither id nor login is keyed by its position. Its own key is '', the same as
  // editedKey while nothing is edited, so `under` tests for '' first; without that test, such a
  // row would show a form nobody opened.
  return (
    <Table
      bare
      keepLast
      className={s.list}
      columns={columns}
      rows={list}
      rowKey={(record) => keyOf(record) || list.indexOf(record)}
      under={(record) =>
        editedKey !== '' &&
        keyOf(record) === editedKey && (
          <LimitForm {...subaccounts} record={record} onClose={() => closeForm(keyOf(record))} />
        )
      }
      empty={<p className={s.nobody}>{loading ? '正在读取子账号' : nobody}</p>}
    />
  );
}

/**
 * The login and permissions form one line, and the title repeats it whole. A missing login is said
 * in words, so the line does not begin with the dot.
 */
function Who({ record }: { record: SubaccountRecord }) {
  const facts = `${subaccountLogin(record) || '未返回登录名'} · ${subaccountPermissionText(record)}`;
  return (
    <>
      <b className={s.name}>{subaccountName(record)}</b>
      <span className="hint" title={facts}>
        {facts}
      </span>
    </>
  );
}

function Status({ text }: { text: string }) {
  return <Badge state={badgeStates.get(text) ?? 'cancelled'}>{text}</Badge>;
}
