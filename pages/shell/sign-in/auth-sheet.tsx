import type { ReactNode } from 'react';
import { desktopBridge } from '../../core/base/desktop.ts';
import { Message, SignInSheet, type Tone } from '../../ui/index.ts';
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
  children: ReactNode;
}) {
  const { message, links, onSubmit, children } = props;
  return (
    <SignInSheet onClose={() => void desktopBridge()?.closeWindow?.()} links={links}>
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
