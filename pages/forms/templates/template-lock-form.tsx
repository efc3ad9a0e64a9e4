/*
 * Draws the password form of the template library in one of three states and runs the operation
 * that belongs to it. `state` selects the texts, the fields and, in `run`, the function of the
 * lock modules that gets the typed passwords. `submit` wraps that call: it reports success to the
 * parent through `onDone` and shows a failure inside the form. The parent decides which state is
 * shown; setup appears in a dialog, unlocking and recovery as a card in the page.
 */
import { useId, useState } from 'react';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { currentAccountScope, isAccountScopeCurrent } from '../../core/base/account-scope.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import { Button, Dialog, LinkButton, Message, PasswordField, TextField } from '../../ui/index.ts';
import s from './template-lock.module.css';
import { refuseDifferentPasswords, setTemplateLock, unlockTemplateLibrary } from './template-lock.ts';
import { lockOwnerName, recoverTemplateLock } from './template-lock-owner.ts';

const texts = {
  unlock: {
    title: '模板库已锁定',
    note: '请输入模板库密码后查看和读取已保存模板。',
    action: '解锁模板库',
    busy: '验证中',
    done: '模板库已解锁',
  },
  setup: {
    title: '设置模板库密码',
    note: '模板库密码只用于本机模板库访问保护，关闭软件后会重新上锁。',
    action: '确认设置',
    busy: '处理中',
    done: '模板库密码锁已设置',
  },
  recover: {
    title: '找回模板库密码',
    note: '忘记模板库密码时，需要先验证当前登录账号的登录密码，再重设模板库密码。',
    action: '验证并重置',
    busy: '处理中',
    done: '模板库密码已重置',
  },
};

type TemplateLockFormProps = {
  /**
   * The keys of `texts` are the states. A key added there compiles here at once, but `run` treats
   * whatever is neither "unlock" nor "recover" as setup.
   */
  state: keyof typeof texts;
  session: LoginSession | null;
  onForgotten: () => void;
  onBack: () => void;
  onDone: (message: string) => void;
};

/** A locked library shows it in its place; above an open one it is a dialog. */
export function TemplateLockForm({ state, session, onForgotten, onBack, onDone }: TemplateLockFormProps) {
  const { title, note, action, busy, done } = texts[state];
  const [loginPassword, setLoginPassword] = useState('');
  const [password, setPassword] = useState('');
  const [confirmation, setConfirmation] = useState('');
  const [isBusy, setIsBusy] = useState(false);
  const [message, setMessage] = useState('');
  const formId = useId();

  // `recoverTemplateLock` compares the two entries itself, so the comparison here serves setup
  // alone. It throws before there is a promise, which `submit` still catches because the call
  // stands inside its `try`.
  function run(): Promise<void> {
    if (state === 'unlock') return unlockTemplateLibrary(password);
    if (state === 'recover') return recoverTemplateLock(session, loginPassword, { password, confirmation });
    refuseDifferentPasswords({ password, confirmation });
    return setTemplateLock(password);
  }

  async function submit() {
    // Drops a second submit while the first still waits.
    if (isBusy) return;
    const account = currentAccountScope();
    setMessage('');
    setIsBusy(true);
    try {
      await run();
      // The lock functions also return normally when the account changed while they waited,
      // without having done their work. A plain return is therefore no proof of success, and
      // `done` is reported only for the account that pressed the button.
      if (isAccountScopeCurrent(account)) onDone(done);
    } catch (error) {
      setMessage(messageForSeller(error));
    }
    setIsBusy(false);
  }

  // Setup and recovery both choose a password, so they ask for it twice.
  const isNew = state !== 'unlock';
  const fields = (
    <form
      id={formId}
      className={s.fields}
      onSubmit={(event) => {
        // Otherwise the browser would send the form itself and load the page anew.
        event.preventDefault();
        submit();
      }}
    >
      {state === 'recover' && (
        <>
          <TextField
            label="登录账号 / 手机号"
            name="login_username"
            placeholder="登录账号 / 手机号"
            readOnly
            value={lockOwnerName(session)}
            onChange={() => {}}
          />
          <PasswordField
            label="登录密码"
            name="login_password"
            placeholder="登录密码"
            value={loginPassword}
            onChange={setLoginPassword}
          />
        </>
      )}
      <PasswordField
        label={isNew ? '新的模板库密码' : '模板库密码'}
        name="template_password"
        placeholder={isNew ? '新的模板库密码' : '模板库密码'}
        autoComplete={isNew ? 'new-password' : 'off'}
        value={password}
        onChange={setPassword}
      />
      {isNew && (
        <PasswordField
          label="确认模板库密码"
          name="template_password_confirm"
          placeholder="确认模板库密码"
          autoComplete="new-password"
          value={confirmation}
          onChange={setConfirmation}
        />
      )}
      <Message tone="danger" bare>
        {message}
      </Message>
    </form>
  );
  const ways = isNew ? (
    <LinkButton onClick={onBack}>返回</LinkButton>
  ) : (
    <LinkButton onClick={onForgotten}>忘记密码</LinkButton>
  );
  // This button is placed outside the form element, in the dialog's actions or the card's footer;
  // the form's id is what makes it submit.
  const send = (
    <Button type="submit" form={formId} kind="primary" busy={isBusy && busy}>
      {action}
    </Button>
  );
  if (state === 'setup') {
    return (
      <Dialog
        title={title}
        note={note}
        unsaved={false}
        size="s"
        locked={isBusy}
        onClose={onBack}
        aside={ways}
        actions={send}
      >
        {fields}
      </Dialog>
    );
  }
  return (
    <section className={s.card} aria-label={title}>
      <h2>{title}</h2>
      <p className="muted">{note}</p>
      {fields}
      <footer>
        {ways}
        {send}
      </footer>
    </section>
  );
}
