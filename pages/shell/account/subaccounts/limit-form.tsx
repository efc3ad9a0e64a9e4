/*
 * Edits the total limit of one record as text. A save has to pass three checks in turn, the right
 * to manage, an id and a readable amount, and the first that fails is told through refuse with no
 * request made. The form asks to be closed only once setLimit reports success, so after a failure
 * the typed text is still there.
 */
import { useState } from 'react';
import { Button, TextField } from '../../../ui/index.ts';
import { failed } from '../../outcome.tsx';
import { parsePointAmount } from './point-amount.ts';
import { type SubaccountRecord, subaccountIdOf, subaccountPointLimitValue } from './subaccount-texts.ts';
import s from './subaccounts.module.css';
import type { Subaccounts } from './use-subaccounts.ts';

type LimitFormProps = Pick<Subaccounts, 'mayManage' | 'setLimit' | 'refuse'> & {
  record: SubaccountRecord;
  onClose: () => void;
};

/** The one thing that can be changed about a sub-account. */
export function LimitForm({ record, mayManage, setLimit, refuse, onClose }: LimitFormProps) {
  // Read once, when the form appears. A reload of the list that brings a new record does not
  // overwrite what is being typed.
  const [limit, setLimitText] = useState(() => subaccountPointLimitValue(record));
  const [saving, setSaving] = useState(false);

  async function save() {
    if (!mayManage) return refuse('当前账号无权编辑子账号');
    if (!subaccountIdOf(record)) return refuse('暂无法编辑该子账号，请刷新后重试');
    let amount: number | null;
    try {
      // A blank text gives null, which is sent as no limit, while '0' gives 0 and stays a limit.
      amount = parsePointAmount(limit, '总额度');
    } catch (error) {
      return refuse(failed(error).text);
    }
    setSaving(true);
    const isSaved = await setLimit(record, amount);
    setSaving(false);
    if (isSaved) onClose();
  }

  return (
    <form
      className={s.limit}
      onSubmit={(event) => {
        event.preventDefault();
        void save();
      }}
    >
      <TextField
        label="总额度，留空表示不限制"
        inputMode="decimal"
        disabled={saving}
        value={limit}
        onChange={setLimitText}
      />
      <Button type="submit" kind="primary" busy={saving && '保存中'}>
        保存
      </Button>
      <Button onClick={onClose}>取消</Button>
    </form>
  );
}
