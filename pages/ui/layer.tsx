import { type ReactNode, useState } from 'react';
import { ConfirmHost } from './confirm.tsx';
import { GroundContext, useGround } from './ground.ts';

interface LayerProps {
  active?: boolean;
  /** For all that lies on it, its dialogs and menus too. */
  scheme?: 'light' | 'dark' | undefined;
  children: ReactNode;
}

/**
 * The ground of the window or of one tab. What opens above it belongs to it: a hidden tab keeps its open dialog with
 * everything typed into it, and the dialog neither shows nor holds the keyboard until the tab is active again.
 */
export function Layer({ active = true, scheme, children }: LayerProps) {
  const [element, setElement] = useState<HTMLElement | null>(null);
  const outer = useGround();
  return (
    <div ref={setElement} data-layer data-scheme={scheme} hidden={!active} style={{ display: 'contents' }}>
      <GroundContext value={{ element, active: active && outer.active }}>
        <ConfirmHost>{children}</ConfirmHost>
      </GroundContext>
    </div>
  );
}
