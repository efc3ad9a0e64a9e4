/*
 * Checks the order and the tone of notices by writing to the document and screen stores and
 * reading the first entry after each step. The steps build on each other: the document's notice
 * has to stay in place while the screen's comes and goes.
 */
import { expect, test } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { emptyDocument } from '../document/document-state.ts';
import { reconnecting } from '../runs/follow-runs.ts';
import { createNotices } from './notices.ts';
import { createSay, doneMs } from './say.ts';
import type { CanvasWorkspace, ScreenState } from './workspace.ts';

test('the newest notice comes first, the older one shows again after it, and only failures are told as such', () => {
  const document = createStore(() => emptyDocument);
  const screen = createStore(() => ({ notice: '', hint: '' }) as ScreenState);
  const groupList = createStore(() => ({ groups: [], busy: false, error: '' }));
  const notices = createNotices({ document, screen, groupList } as unknown as CanvasWorkspace);
  const first = () => notices.getState().map(({ text, hasFailed }) => [text, hasFailed])[0];
  const say = createSay(screen, () => true);

  document.setState({ notice: '积分不足' });
  expect(first()).toEqual(['积分不足', true]);
  say('已保存', doneMs);
  expect(first()).toEqual(['已保存', false]);
  // Empty text removes only the screen's notice, so the document's moves up again.
  say('');
  expect(first()).toEqual(['积分不足', true]);
  say('素材上传失败');
  expect(first()).toEqual(['素材上传失败', true]);
  // The document speaks again and overtakes the screen's failure. Its text is on the calm list, so
  // it isn't told as a failure.
  document.setState({ notice: reconnecting });
  expect(first()).toEqual([reconnecting, false]);
});
