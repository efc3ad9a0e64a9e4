import { type BrowserWindow, screen } from 'electron';
import { ontoScreen } from './fit-to-screen.ts';

/**
 * What a transparent window fills, and where it goes back to. Electron can't tell: it says "not in full screen" of all of
 * them, finds the maximised one by rounded sizes, and keeps one earlier place for both.
 */
export function placeOf(window: BrowserWindow) {
  const { webContents } = window;
  const state = { isMaximized: false, isFullScreen: false, showsFilm: false };
  let own = window.getBounds();
  let shown = own;

  const filled = () => {
    if (state.isFullScreen || state.showsFilm) return 'bounds';
    return state.isMaximized ? 'workArea' : undefined;
  };

  function change(next: Partial<typeof state>): void {
    const before = filled();
    Object.assign(state, next);
    const now = filled();
    if (now === before) return;
    const bounds = window.getBounds();
    if (!before) own = bounds;
    shown = now ? screen.getDisplayMatching(bounds)[now] : ontoScreen(own, screen.getDisplayMatching(own).workArea);
    window.setBounds(shown);
  }

  webContents.on('enter-html-full-screen', () => change({ showsFilm: true }));
  webContents.on('leave-html-full-screen', () => change({ showsFilm: false }));
  // Whoever drags it away by its top bar gets its own size back, under the pointer.
  window.on('moved', () => {
    if (!filled()) return;
    const { x, y } = window.getBounds();
    const isClick = Math.hypot(x - shown.x, y - shown.y) < 10;
    if (isClick || state.showsFilm) return window.setBounds(shown);
    const pointer = screen.getCursorScreenPoint();
    own = { ...own, x: Math.round(pointer.x - own.width / 2), y: pointer.y - 20 };
    change({ isMaximized: false, isFullScreen: false });
  });

  return {
    toggleMaximize() {
      if (state.isFullScreen) change({ isFullScreen: false });
      else if (!state.showsFilm) change({ isMaximized: !state.isMaximized });
    },
    toggleFullScreen() {
      const { isFullScreen, showsFilm } = state;
      if (!showsFilm) return change({ isFullScreen: !isFullScreen });
      // A page that was loaded anew shows none.
      webContents.executeJavaScript('document.exitFullscreen()').catch(() => change({ showsFilm: false }));
    },
    /** It gets another size by itself. */
    forget: () => void Object.assign(state, { isMaximized: false, isFullScreen: false, showsFilm: false }),
  };
}
