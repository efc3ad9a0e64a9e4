/*
 * Collects a new sub-account as raw texts and turns them into a request on submit. The total is
 * parsed first, and a refusal there ends the submit before anything is sent. The answer of create
 * then decides whether the form is emptied or keeps what was typed. Outcomes are reported through
 * create and refuse and come back as the message prop, so the form holds none of its own.
 */
import { useState } from 'react';
import { subaccountPermissionOptions } from '../../../core/base/option-lists.ts';
import { Button, Options, PasswordField, TextField } from '../../../ui/index.ts';
import { failed, OutcomeMessage } from '../../outcome.tsx';
import { parsePointAmount } from './point-amount.ts';
import s from './subaccounts.module.css';
import type { Subaccounts } from './use-subaccounts.ts';

/**
 * Both the first state and the one the form returns to after a success. Its keys are also the
 * names that field accepts.
 */
const nothing = {
  name: '',
  username: '',
  phone: '',
  password: '',
  daily_point_limit: '',
  single_task_point_limit: '',
  total_point_limit: '',
};

const allPermissions = subaccountPermissionOptions.map(({ value }) => value);

/**
 * Blank has to be caught first, because Number('') is 0 and would be sent as a limit of nothing
 * instead of no limit.
 */
const numberOrNull = (text: string) => (text === '' ? null : Number(text));

type CreateSubaccountFormProps = Pick<Subaccounts, 'message' | 'mayManage' | 'create' | 'refuse'>;

export function CreateSubaccountForm({ message, mayManage, create, refuse }: CreateSubaccountFormProps) {
  const [typed, setTyped] = useState(nothing);
  const [permissions, setPermissions] = useState(allPermissions);
  // Makes the whole form inert while the request runs, so it can be neither edited nor sent a
  // second time.
  const [creating, setCreating] = useState(false);

  // Ties an input to its key in typed. The updater merges into the latest state, so two changes
  // before the next render do not undo each other.
  const field = (name: keyof typeof nothing) => ({
    name,
    value: typed[name],
    onChange: (text: string) => setTyped((all) => ({ ...all, [name]: text })),
  });

  async function submit() {
    // The button is disabled in this case as well; the check here holds however the submit was set
    // off.
    if (!mayManage) return refuse('当前账号无权创建子账号');
    let total: number | null;
    try {
      // Only the total goes through the parser. The daily and single limits rely on the min and
      // step of their number inputs, which the browser checks before it submits.
      total = parsePointAmount(typed.total_point_limit, '总额度');
    } catch (error) {
      return refuse(failed(error).text);
    }
    const { username, phone, name, password } = typed;
    setCreating(true);
    const isCreated = await create({
      username,
      phone: phone || undefined,
      name,
      password,
      permissions,
      daily_point_limit: numberOrNull(typed.daily_point_limit),
      single_task_point_limit: numberOrNull(typed.single_task_point_limit),
      total_point_limit: total,
    });
    setCreating(false);
    // After a failure the typed texts and chosen permissions stay, to be corrected and sent again.
    if (!isCreated) return;
    setTyped(nothing);
    setPermissions(allPermissions);
  }

  return (
    <form
      className={s.create}
      inert={creating}
      onSubmit={(event) => {
        event.preventDefault();
        void submit();
      }}
    >
      <fieldset disabled={!mayManage} className={s.fields}>
        <TextField label="子账号名称" {...field('name')} />
        <TextField label="登录账号 / 手机号" {...field('username')} />
        <TextField label="绑定手机号（选填）" {...field('phone')} />
        <PasswordField label="初始密码" autoComplete="new-password" {...field('password')} />
        <TextField label="单日上限（选填）" type="number" min={0} step={0.1} {...field('daily_point_limit')} />
        <TextField label="单次上限（选填）" type="number" min={0} step={0.1} {...field('single_task_point_limit')} />
        <TextField label="总额度，留空表示不限制" type="number" min={0} step={0.01} {...field('total_point_limit')} />
      </fieldset>
      <Options
        label="使用权限"
        disabled={!mayManage}
        value={permissions}
        options={subaccountPermissionOptions}
        onChange={setPermissions}
      />
      <OutcomeMessage outcome={message} />
      <Button type="submit" kind="primary" disabled={!mayManage} busy={creating && '创建中'}>
        创建子账号
      </Button>
    </form>
  );
}
