import { type ReactNode, type UIEvent, useState } from 'react';

const lowestRow = 40;

/**
 * For the rows of a table that scrolls: hands as many to `children` as the screen has room for, and further ones as they
 * are scrolled to. Most visits need only what is on top.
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
  const reach = ({ target }: UIEvent) => {
    const { scrollHeight, scrollTop, clientHeight } = target as Element;
    const isNearEnd = scrollHeight - scrollTop < 2 * clientHeight;
    if (isNearEnd && screens * screenful < rows.length) setScreens(screens + 2);
  };
  return (
    <div style={{ display: 'contents' }} onScrollCapture={reach}>
      {children(rows.slice(0, screens * screenful))}
    </div>
  );
}
