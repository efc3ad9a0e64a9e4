import { useEffect, useId } from 'react';
import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';

/** The dialogs on the screen, the topmost last. */
const openDialogs = createStore<readonly string[]>(() => []);

/** Counts a dialog as open. The returned function tells whether it lies on top; only then does Escape mean it. */
export function useOpenDialog(open: boolean): () => boolean {
  const id = useId();
  useEffect(() => {
    if (!open) return;
    openDialogs.setState((ids) => [...ids, id], true);
    return () => openDialogs.setState((ids) => ids.filter((other) => other !== id), true);
  }, [open, id]);
  return () => openDialogs.getState().at(-1) === id;
}

/** Whether any dialog dims the page. The top bar stays in reach then, so its controls must rest meanwhile. */
export function useDialogOpen(): boolean {
  return useStore(openDialogs, (ids) => ids.length > 0);
}
