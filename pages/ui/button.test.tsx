import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Button } from './index.ts';
import { render } from './render.fixture.ts';

test('a key that is held down presses a button once', async () => {
  const spend = vi.fn();
  render(<Button onClick={spend}>立即生成</Button>);
  await expect.element(page.getByRole('button')).toBeVisible();
  await userEvent.keyboard('{Tab}');
  await userEvent.keyboard('{Enter>5/}');
  expect(spend).toHaveBeenCalledOnce();
  await userEvent.keyboard('{Enter}');
  expect(spend).toHaveBeenCalledTimes(2);
});
