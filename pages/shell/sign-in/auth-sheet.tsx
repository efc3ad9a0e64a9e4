import type { ReactNode } from 'react';
import { desktopBridge } from '../../core/base/desktop.ts';
import { LinkButton, Message, SignInSheet, type Tone } from '../../ui/index.ts';
import type { SignInViewProps } from './auth-shell.tsx';
import s from './sign-in.module.css';

export interface AuthMessage {
  tone: Tone;
  text: string;
}

/** One column of fields, sent with its main button or Enter, and under them what came of it. */
export function AuthSheet(props: {
  message: AuthMessage | undefined;
  links: ReactNode;
  onSubmit: () => void;
  onReturn: SignInViewProps['onReturn'];
  children: ReactNode;
}) {
  const { message, links, onSubmit, onReturn, children } = props;
  // It has the focus: what was being typed when the view came goes into none of its fields.
  const wayBack = onReturn && (
    <LinkButton autoFocus onClick={onReturn}>
      返回工作台
    </LinkButton>
  );
  return (
    <SignInSheet
      onClose={onReturn ? undefined : () => void desktopBridge()?.closeWindow?.()}
      links={
        <>
          {links}
          {wayBack}
        </>
      }
    >
      <form
        className={s.fields}
        onSubmit={(event) => {
          event.preventDefault();
          onSubmit();
        }}
      >
        {children}
        {message && (
          <Message bare tone={message.tone}>
            {message.text}
          </Message>
        )}
      </form>
    </SignInSheet>
  );
}
