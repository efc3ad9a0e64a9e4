/*
 * Signs in with a name and a password and hands the session in the reply to onEnter. The name
 * comes from the other view, from the page's own storage or from the host, whose answer arrives
 * after the first render and may also bring the password. What is remembered changes after a
 * successful sign-in, or at once when the tick is taken away.
 */
import { useEffect, useRef, useState } from 'react';
import { publicApi } from '../../core/api/client/public-api.ts';
import { messageForSeller } from '../../core/api/error-texts/message-for-seller.ts';
import { desktopBridge } from '../../core/base/desktop.ts';
import { getDeviceId } from '../../core/base/device-id.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import { recordOrEmpty } from '../../core/base/reply-readers.ts';
import { Button, Check, LinkButton, PasswordField, TextField } from '../../ui/index.ts';
import { AuthSheet } from './auth-sheet.tsx';
import type { SignInViewProps } from './auth-shell.tsx';
import { clearRememberedLogin, loadRememberedLogin, saveRememberedLogin } from './remembered-login.ts';

export function SignInForm({ prefillPhone, initialMessage, onSwitch, onEnter, onReturn }: SignInViewProps) {
  // A prefilled name wins, and the stored entry is then not even read.
  const [username, setUsername] = useState(() => prefillPhone || loadRememberedLogin().username);
  const [password, setPassword] = useState('');
  const [remembers, setRemembers] = useState(false);
  const [message, setMessage] = useState(initialMessage);
  const [isBusy, setIsBusy] = useState(false);

  // Both the host's answer and the service's reply can arrive after unmounting; they look here
  // before they act.
  const isShown = useRef(true);

  useEffect(() => {
    // The ref outlives the cleanup. When React runs the effect twice on one mount, as StrictMode
    // does in development, it would otherwise stay false.
    isShown.current = true;
    desktopBridge()
      ?.readRememberedLogin?.()
      .then((login) => {
        if (!isShown.current || !login.username) return;
        // The updater sees the name as it is when the answer arrives, so what was typed meanwhile
        // is kept.
        setUsername((typed) => typed || login.username);
        // A host that knows only the name leaves the tick off.
        if (!login.password) return;
        setPassword(login.password);
        setRemembers(true);
      })
      .catch(() => {});
    return () => {
      isShown.current = false;
    };
  }, []);

  async function signIn() {
    // Enter submits the form too, so a second request is stopped here.
    if (isBusy) return;
    setMessage(undefined);
    setIsBusy(true);
    try {
      const reply = await publicApi.login({ username, password, device_id: getDeviceId() });
      // Another view may have signed somebody else in meanwhile.
      if (!isShown.current) return;
      // Reached only after login has resolved, so a failed attempt leaves the stored name alone.
      // Without the tick the name is removed as well.
      if (remembers) saveRememberedLogin(username, password);
      else clearRememberedLogin();
      onEnter(recordOrEmpty(reply) as unknown as LoginSession);
    } catch (error) {
      setMessage({ tone: 'danger', text: messageForSeller(error) });
    }
    // Both outcomes come through here; only the early return for a view that is gone skips it.
    setIsBusy(false);
  }

  const links = (
    <>
      <LinkButton onClick={() => onSwitch('register', username)}>注册账号</LinkButton>
      <LinkButton onClick={() => onSwitch('forgot', username)}>忘记密码</LinkButton>
    </>
  );
  return (
    <AuthSheet message={message} links={links} onSubmit={signIn} onReturn={onReturn}>
      <TextField
        label="账号"
        name="username"
        placeholder="手机号 / 用户名"
        size="l"
        autoFocus={!onReturn && !username}
        value={username}
        onChange={setUsername}
      />
      <PasswordField
        label="密码"
        name="password"
        placeholder="密码"
        autoComplete="off"
        size="l"
        autoFocus={!onReturn && username !== ''}
        value={password}
        onChange={setPassword}
      />
      <Check
        checked={remembers}
        onChange={(isTicked) => {
          setRemembers(isTicked);
          // Taking the tick away forgets at once, while setting it stores nothing until a sign-in
          // succeeds.
          if (!isTicked) clearRememberedLogin();
        }}
      >
        记住密码
      </Check>
      <Button type="submit" kind="primary" size="l" wide busy={isBusy && '提交中'}>
        登录
      </Button>
    </AuthSheet>
  );
}
