import { isDeepStrictEqual } from 'node:util';
import { type BrowserWindow, type Display, screen } from 'electron';
import { fitToScreen, ontoScreen, type WindowSize } from './fit-to-screen.ts';

const fillsNothing = { isMaximized: false, isFullScreen: false, showsFilm: false };

/** Windows itself moves and scales a window some time after it has told of a change of screens. */
const pauseMs = 500;

/**
 * What a transparent window fills, and where it goes back to. Electron can't tell: it says "not in full screen" of all of
 * them, finds the maximised one by rounded sizes, and keeps one earlier place for both.
 */
export function placeOf(window: BrowserWindow, size: WindowSize) {
  const { webContents } = window;
  const state = { ...fillsNothing };
  /** Where the seller wants it, and where it fits. */
  let own = window.getBounds();
  let shown = own;

  const filled = () => {
    if (state.isFullScreen || state.showsFilm) return 'bounds';
    return state.isMaximized ? 'workArea' : undefined;
  };

  /** Electron makes no window smaller than its least size, which may be too large for the next screen. */
  function fitTo({ workAreaSize }: Display): WindowSize {
    const fitted = fitToScreen(size, workAreaSize);
    window.setMinimumSize(fitted.minWidth, fitted.minHeight);
    return fitted;
  }

  function change(next: Partial<typeof state>): void {
    const bounds = window.getBounds();
    if (!filled() && !isDeepStrictEqual(bounds, shown)) own = bounds;
    Object.assign(state, next);
    const area = filled();
    const display = screen.getDisplayMatching(area ? bounds : own);
    fitTo(display);
    shown = area ? display[area] : ontoScreen(own, display.workArea);
    if (!isDeepStrictEqual(bounds, shown)) window.setBounds(shown);
  }

  const followScreens = () =>
    setTimeout(() => {
      if (!window.isDestroyed() && !window.isMinimized()) change({});
    }, pauseMs);
  screen.on('display-added', followScreens);
  screen.on('display-removed', followScreens);
  screen.on('display-metrics-changed', followScreens);
  window.on('restore', followScreens);

  webContents.on('enter-html-full-screen', () => change({ showsFilm: true }));
  webContents.on('leave-html-full-screen', () => change({ showsFilm: false }));
  // Whoever drags it away by its top bar gets its own size back, under the pointer.
  window.on('moved', () => {
    const bounds = window.getBounds();
    if (!filled()) return void fitTo(screen.getDisplayMatching(bounds));
    const isClick = Math.hypot(bounds.x - shown.x, bounds.y - shown.y) < 10;
    if (isClick || state.showsFilm) return window.setBounds(shown);
    const pointer = screen.getCursorScreenPoint();
    own = { ...own, x: Math.round(pointer.x - own.width / 2), y: pointer.y - 20 };
    change(fillsNothing);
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
    /** In the middle of its screen, which it fills no more. */
    resize(next: WindowSize) {
      size = next;
      Object.assign(state, fillsNothing);
      const { width, height } = fitTo(screen.getDisplayMatching(window.getBounds()));
      window.setSize(width, height, true);
      window.center();
      own = shown = window.getBounds();
    },
  };
}
