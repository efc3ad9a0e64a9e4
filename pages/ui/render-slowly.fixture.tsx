import { type ReactNode, startTransition } from 'react';
import { vi } from 'vitest';
import { render } from './render.fixture.ts';

let isRead = false;

/** What else a page has to draw. It takes a while, and the browser reads the film in between. */
function Slow() {
  const end = performance.now() + 10;
  while (!isRead && performance.now() < end);
  return null;
}

/** Shows a film among so much else that the browser has read it before the page is drawn. */
export function renderSlowly(film: ReactNode): void {
  isRead = false;
  const create = Document.prototype.createElement.bind(document);
  const noticing = (name: string) => {
    const element = create(name);
    for (const end of ['loadedmetadata', 'error']) element.addEventListener(end, () => (isRead = true));
    return element;
  };
  vi.spyOn(document, 'createElement').mockImplementation(noticing as typeof document.createElement);
  const others = Array.from({ length: 1000 }, (_, index) => <Slow key={String(index)} />);
  startTransition(() =>
    render(
      <>
        {film}
        {others}
      </>,
    ),
  );
}
