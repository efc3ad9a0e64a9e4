import type { Session } from './devtools.ts';

const interval = 5_000;
const patience = 30_000;

/** A page that hangs answers nothing. One that shows a dialog doesn't either, but waits for its user. */
export function watchForHangs(page: Session, onHang: () => void): void {
  let isWaiting = false;
  let showsDialog = false;
  page.on('Page.javascriptDialogOpening', () => {
    showsDialog = true;
  });
  page.on('Page.javascriptDialogClosed', () => {
    showsDialog = false;
  });

  const look = async () => {
    if (isWaiting || showsDialog) return;
    isWaiting = true;
    const late = setTimeout(() => showsDialog || onHang(), patience);
    await page.send('Runtime.evaluate', { expression: '0' }).catch(() => {});
    clearTimeout(late);
    isWaiting = false;
  };
  setInterval(look, interval).unref();
}
