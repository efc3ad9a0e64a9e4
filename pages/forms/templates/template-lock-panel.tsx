/*
 * Shows a form in place of everything else while the library is locked, and a summary with buttons
 * while it is open. Whether it is locked comes from the lock module and is followed live; `form`
 * holds only which form the seller asked for, and `message` the text of the last success.
 */
import { LockKeyhole, LockKeyholeOpen } from 'lucide-react';
import { useState } from 'react';
import type { LoginSession } from '../../core/base/login-session.ts';
import { Button, ButtonRow, Icon, Message } from '../../ui/index.ts';
import s from './template-lock.module.css';
import { readTemplateLock, setTemplateLibraryUnlocked, useTemplateLibraryLocked } from './template-lock.ts';
import { TemplateLockForm } from './template-lock-form.tsx';

/** Where the seller sets, opens and closes the lock of the template library. */
export function TemplateLockPanel({ session }: { session: LoginSession | null }) {
  const isLocked = useTemplateLibraryLocked();
  const [form, setForm] = useState<'setup' | 'recover'>();
  const [message, setMessage] = useState('');

  function show(next: typeof form, text = '') {
    setForm(next);
    setMessage(text);
  }
  const steps = {
    session,
    onForgotten: () => show('recover'),
    onBack: () => show(undefined),
    onDone: (text: string) => show(undefined, text),
  };

  // The key gives unlocking and recovery separate form instances, so typed passwords and errors
  // don't pass from one to the other.
  if (isLocked) return <TemplateLockForm key={form} state={form ?? 'unlock'} {...steps} />;
  // A first lock leaves `isLocked` false before and after, so the redraw that reads it here comes
  // from `onDone`.
  const hasLock = readTemplateLock() !== undefined;
  return (
    <section className={s.summary}>
      <Icon of={hasLock ? LockKeyholeOpen : LockKeyhole} />
      <h2>模板库密码锁</h2>
      <p className="cut">
        {hasLock
          ? '当前会话已解锁。关闭软件后需要重新输入模板库密码。'
          : '未设置模板库密码锁，设置后读取模板前需要先解锁。'}
      </p>
      <Message tone="success" bare>
        {message}
      </Message>
      <ButtonRow>
        {hasLock && (
          <Button size="s" onClick={() => setTemplateLibraryUnlocked(false)}>
            立即锁定
          </Button>
        )}
        <Button size="s" onClick={() => show('setup')}>
          {hasLock ? '修改密码锁' : '设置密码锁'}
        </Button>
      </ButtonRow>
      {form === 'setup' && <TemplateLockForm state="setup" {...steps} />}
    </section>
  );
}
