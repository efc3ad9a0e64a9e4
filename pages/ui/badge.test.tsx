/*
 * Renders a name through `SeriesName` above the same name in `pre`, then compares their text and
 * widths: a blank that collapses at the cut stays in the text but narrows the line.
 */
import { expect, test } from 'vitest';
import { SeriesName } from './index.ts';
import { box, render } from './render.fixture.ts';

test.each(['风衣 (秋款) #2', '风衣 红色2', '风衣 #12', ' 2'])('the name "%s" keeps its blanks', async (name) => {
  render(
    <>
      <div style={{ width: 'max-content' }}>
        <SeriesName ending={3}>{name}</SeriesName>
      </div>
      <div style={{ width: 'max-content', whiteSpace: 'pre' }}>{name}</div>
    </>,
  );
  await expect.poll(() => box.textContent).toBe(name + name);
  const [cut, whole] = [...box.children].map((line) => line.getBoundingClientRect().width);
  expect(cut).toBeCloseTo(whole ?? 0, 0);
});
