/*
 * Draws the minimize, maximize and close buttons of the window. The first two call the desktop
 * bridge directly, while closing goes through closeWindow.
 */
import { Minus, Square, X } from 'lucide-react';
import { desktopBridge } from '../../core/base/desktop.ts';
import { closeWindow } from '../../core/base/window-closing.ts';
import { Icon } from '../../ui/index.ts';
import s from './window-buttons.module.css';

/**
 * Does nothing where the bridge or this method is absent. TopBar calls it too, so a double click
 * and the button act alike.
 */
export const toggleMaximizeWindow = () => void desktopBridge()?.toggleMaximizeWindow?.();

export function WindowButtons() {
  return (
    <div className={s.buttons}>
      <button type="button" aria-label="最小化" onClick={() => void desktopBridge()?.minimizeWindow?.()}>
        <Icon of={Minus} strokeWidth={1.5} />
      </button>
      <button type="button" aria-label="最大化" onClick={toggleMaximizeWindow}>
        <Icon of={Square} size={14} strokeWidth={1.5} />
      </button>
      <button type="button" aria-label="关闭" onClick={() => void closeWindow()}>
        <Icon of={X} strokeWidth={1.5} />
      </button>
    </div>
  );
}
