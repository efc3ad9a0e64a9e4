/*
 * Shows a card whose button opens the password page in the browser, handing over the signed-in
 * name through phoneParam. The outcome kept in state tells whether that page could be opened, not
 * whether the password was changed.
 */
import { ExternalLink } from 'lucide-react';
import { useState } from 'react';
import { openAccountPage, phoneParam } from '../../core/base/external-links.ts';
import type { LoginSession } from '../../core/base/login-session.ts';
import { Button, Panel } from '../../ui/index.ts';
import { type Outcome, OutcomeMessage, refused, succeeded } from '../outcome.tsx';
import s from './account.module.css';

/** The password is changed on the service's own site, whose answer comes back as a link and ends the sign-in. */
export function PasswordChangeCard({ session }: { session: LoginSession | null }) {
  const [message, setMessage] = useState<Outcome>();

  async function open() {
    // Cleared first, so that the outcome of an earlier click does not stand while the page is
    // being opened.
    setMessage(undefined);
    try {
      await openAccountPage('/account/password/page', {
        scene: 'change_password',
        phone: phoneParam(session?.actor_user_name ?? ''),
      });
      setMessage(succeeded('已打开账号网页，请在网页完成修改密码。'));
    } catch {
      // Whatever went wrong reads the same here; the error itself is not looked at.
      setMessage(refused('账号网页暂时无法打开，请检查网络后重试'));
    }
  }

  return (
    <Panel title="账号安全">
      <div className={s.text}>
        <h3>修改密码</h3>
        <p>修改密码将在浏览器中完成安全验证。完成后请重新登录软件。</p>
        <Button icon={ExternalLink} onClick={open}>
          打开网页修改密码
        </Button>
        <OutcomeMessage outcome={message} />
      </div>
    </Panel>
  );
}
