/*
 * Drops pictures on the first frame in a real page and checks which one the form holds. `Fields`
 * keeps the draft as a page would, and its `locked` fieldset plays the part of a film being
 * ordered. The steps build on each other: fill the empty place, replace the picture, lock, drop
 * again, unlock.
 */
import { useState } from 'react';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { drop } from '../../ui/drop.fixture.ts';
import { Layer } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import { tierModel } from '../models/tier-model.ts';
import { MaterialFields } from './material-fields.tsx';
import { emptyDraft } from './video-draft.ts';

/**
 * `takesFrames` is what makes the form offer the two frame places.
 */
const model = { ...tierModel({ model_id: 'h3' }), takesFrames: true };
const nothing = new Set<string>();

function Fields({ locked }: { locked: boolean }) {
  const [draft, setDraft] = useState(emptyDraft);
  return (
    <fieldset disabled={locked}>
      <MaterialFields
        model={model}
        draft={draft}
        uploading={nothing}
        tell={() => {}}
        onChange={(changes) => setDraft({ ...draft, ...changes })}
      />
    </fieldset>
  );
}
const show = (locked: boolean) =>
  render(
    <Layer>
      <Fields locked={locked} />
    </Layer>,
  );

test('a picture that is dropped on the first frame takes its place, until the film is being ordered', async () => {
  show(false);
  const empty = page.getByLabelText('上传首帧');
  // Matches the filled place only: the empty one is named 上传首帧, which doesn't begin with 首帧.
  const first = page.getByRole('button', { name: /^首帧/ });
  await expect.element(empty).toBeVisible();
  await drop(empty.element(), ['kettle.jpg']);
  await expect.element(first).toHaveAccessibleName('首帧 kettle.jpg');
  await drop(first.element(), ['candle.jpg']);
  await expect.element(first).toHaveAccessibleName('首帧 candle.jpg');
  await expect.element(page.getByLabelText('上传尾帧')).toBeVisible();

  show(true);
  await expect.element(first).toBeDisabled();
  await drop(first.element(), ['bowls.jpg']);
  show(false);
  await expect.element(first).toBeEnabled();
  // A drop accepted while locked would show as bowls.jpg here. The name candle.jpg also needs the
  // draft to outlive both renders.
  await expect.element(first).toHaveAccessibleName('首帧 candle.jpg');
});
