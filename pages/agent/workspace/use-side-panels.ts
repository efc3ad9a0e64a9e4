import { useState, useSyncExternalStore } from 'react';

const narrowWindow = '(max-width: 1240px)';

function followWidth(changed: () => void): () => void {
  const query = matchMedia(narrowWindow);
  query.addEventListener('change', changed);
  return () => query.removeEventListener('change', changed);
}

/** A wide window has room for list and panel beside the conversation, a narrow one for one of them. */
export function useSidePanels() {
  const isNarrow = useSyncExternalStore(followWidth, () => matchMedia(narrowWindow).matches);
  const [wide, setWide] = useState({ list: true, panel: true });
  const [narrow, setNarrow] = useState({ list: false, panel: true });
  const shown = isNarrow ? narrow : wide;
  return {
    ...shown,
    isNarrow,
    toggleList: () =>
      isNarrow ? setNarrow({ list: !narrow.list, panel: false }) : setWide({ ...wide, list: !wide.list }),
    togglePanel: () =>
      isNarrow ? setNarrow({ list: false, panel: !narrow.panel }) : setWide({ ...wide, panel: !wide.panel }),
  };
}
