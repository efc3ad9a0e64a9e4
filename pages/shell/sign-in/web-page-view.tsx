import { ExternalLink } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { openAccountPage } from '../../core/base/external-links.ts';
import { Button, LinkButton } from '../../ui/index.ts';
import { AuthSheet } from './auth-sheet.tsx';
import type { SignInViewProps } from './auth-shell.tsx';
import s from './sign-in.module.css';

interface WebPage {
  path: string;
  query: Record<string, string>;
}

type WebPageViewProps = SignInViewProps & {
  title: string;
  /** What the user will find there and what comes after it. */
  heading: string;
  text: ReactNode;
  children?: ReactNode;
  /** The words on the button, such as 打开网页注册. */
  action: string;
  page: WebPage;
};

/** Leads to a page of the service's own site: nothing of it happens inside the program. */
export function WebPageView(props: WebPageViewProps) {
  const { prefillPhone, initialMessage, onSwitch, onReturn, title, heading, text, children, action, page } = props;
  const [message, setMessage] = useState(initialMessage);

  async function open() {
    try {
      await openAccountPage(page.path, page.query);
      setMessage({ tone: 'info', text: `已${action}，请在完成后返回客户端。` });
    } catch {
      setMessage({ tone: 'danger', text: '账号网页暂时无法打开，请检查网络后重试' });
    }
  }

  return (
    <AuthSheet
      message={message}
      links={<LinkButton onClick={() => onSwitch('login', prefillPhone)}>返回登录</LinkButton>}
      onSubmit={open}
      onReturn={onReturn}
    >
      <header>
        <h2>{title}</h2>
        <p className="muted">注册和找回密码将在浏览器中完成。</p>
      </header>
      <section className={s.box}>
        <h3>{heading}</h3>
        {text}
      </section>
      {children}
      <Button type="submit" kind="primary" size="l" wide autoFocus={!onReturn} icon={ExternalLink}>
        {action}
      </Button>
    </AuthSheet>
  );
}
