import { type ReactNode, type UIEvent, useEffect, useRef, useState } from 'react';
import { useLayerActive } from '../ui/index.ts';

const lowestRow = 40;

/**
 * For the rows of a table that scrolls: hands as many to `children` as the screen has room for, and further ones as they
 * are scrolled to. Most visits need only what is on top. A hidden page lets go of those below its place in the list.
 */
export function LongList<Row>({
  rows,
  children,
}: {
  rows: readonly Row[];
  children: (rows: readonly Row[]) => ReactNode;
}) {
  const screenful = Math.ceil(screen.height / lowestRow);
  const [screens, setScreens] = useState(1);
  const place = useRef(0);
  const isShown = useLayerActive();
  const reach = ({ target }: UIEvent) => {
    // A hidden box says that it stands at its top.
    if (!isShown) return;
    const { scrollHeight, scrollTop, clientHeight } = target as Element;
    place.current = scrollTop;
    const isNearEnd = scrollHeight - scrollTop < 2 * clientHeight;
    // With room for what is added at the end: whoever stands there can't scroll to it.
    if (isNearEnd && (screens - 1) * screenful < rows.length) setScreens(screens + 2);
  };
  // When the page comes back, the browser lays out every row anew. Those above the place stay, or it would be lost.
  useEffect(() => {
    if (isShown) return;
    const needed = Math.ceil(place.current / lowestRow / screenful) + 1;
    setScreens((all) => Math.min(all, needed));
  }, [isShown, screenful]);
  return (
    <div style={{ display: 'contents' }} onScrollCapture={reach}>
      {children(rows.slice(0, screens * screenful))}
    </div>
  );
}
