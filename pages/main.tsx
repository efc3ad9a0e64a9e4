import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { desktopBridge } from './core/base/desktop.ts';
import { Message, SignInSheet } from './ui/index.ts';

const root = document.getElementById('root');
if (!root) throw new Error('The page has no root element');

createRoot(root).render(
  <StrictMode>
    <SignInSheet onClose={() => void desktopBridge()?.closeWindow?.()}>
      <Message>暂时无法登录：尚未连接服务。</Message>
    </SignInSheet>
  </StrictMode>,
);
