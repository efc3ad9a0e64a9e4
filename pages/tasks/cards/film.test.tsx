import { startTransition } from 'react';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from '../../ui/render.fixture.ts';
import { Film } from './film.tsx';

let isRead = false;

/** What else a page has to draw. It takes a while, and the browser reads the film in between. */
function Slow() {
  const end = performance.now() + 10;
  while (!isRead && performance.now() < end);
  return null;
}

test('a film shows its length, also when that was there before the page was drawn', async () => {
  const create = document.createElement.bind(document);
  const noticing = (name: string) => {
    const element = create(name);
    element.addEventListener('loadedmetadata', () => (isRead = true));
    return element;
  };
  vi.spyOn(document, 'createElement').mockImplementation(noticing as typeof document.createElement);
  const others = Array.from({ length: 1000 }, (_, index) => <Slow key={String(index)} />);
  startTransition(() =>
    render(
      <>
        <Film src="/service/samples/film.mp4" alt="成片" onOpen={() => {}} />
        {others}
      </>,
    ),
  );
  await expect.element(page.getByText('0:04')).toBeVisible();
});
