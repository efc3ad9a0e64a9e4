/*
 * Checks how form drafts are merged, locked, separated and read back through session storage.
 * Saves add to what is there, while locked template values are kept beside the typed ones and win
 * when a form is filled. The last test runs a draft into a real form element and reads the result
 * as the browser would submit it.
 */
import { beforeEach, expect, test } from 'vitest';
import { beginAccountScope } from '../core/base/account-scope.ts';
import { readBatchDraft, writeBatchDraft } from './batch-drafts.ts';
import {
  clearTemplateLocksForCurrentForm,
  draftFieldValue,
  loadFormDraft,
  saveFormDraft,
  saveFormDraftField,
} from './form-drafts.ts';
import { restoreFormDraft } from './restore-form-draft.ts';

beforeEach(() => {
  // Drafts outlive a test in session storage, and account 7 is the one whose key is written by
  // hand further down.
  sessionStorage.clear();
  beginAccountScope({ actor_user_id: 7 });
});

const load = () => loadFormDraft('poster', 'domestic');

test('locked values last until a whole form is saved or the template is cleared', () => {
  saveFormDraft('poster', 'domestic', { prompt_a: 'X' }, { prompt_a: 'T', param_9_输出目录: 'D:' });
  // Holds no prompt_a, so both its value and its lock stay. The output folder is left out by every
  // way of saving.
  saveFormDraft('poster', 'domestic', { param_1_风格: '极简', param_9_输出目录: 'D:' });
  // Saving a single field changes the typed value to Y but leaves the lock T.
  saveFormDraftField('poster', 'domestic', 'prompt_a', 'Y');
  saveFormDraftField('poster', 'domestic', 'param_9_输出目录', 'D:');
  // A field without a name is not stored.
  saveFormDraftField('poster', 'domestic', '', 'lost');
  expect(load()).toEqual({ params: { prompt_a: 'Y', param_1_风格: '极简' }, locked: { prompt_a: 'T' } });

  clearTemplateLocksForCurrentForm('poster', 'domestic');
  expect(load()).toEqual({ params: { prompt_a: 'Y', param_1_风格: '极简' }, locked: {} });

  saveFormDraft('poster', 'domestic', {}, { prompt_a: 'T' });
  // This save does hold prompt_a, so the lock goes; the style from the earlier save remains.
  saveFormDraft('poster', 'domestic', { prompt_a: 'Z' });
  expect(load()).toEqual({ params: { prompt_a: 'Z', param_1_风格: '极简' }, locked: {} });
});

test('drafts belong to one account, page and mode', () => {
  saveFormDraft('poster', 'domestic', { prompt_a: 'X' });
  // Batch drafts are also kept apart by kind: main stays empty while detail has its count.
  writeBatchDraft('domestic', 'detail', { detailCount: 6 });
  expect(loadFormDraft('poster', 'crossBorder').params).toEqual({});
  expect(readBatchDraft('domestic', 'main')).toEqual({});
  expect(readBatchDraft('domestic', 'detail')).toEqual({ detailCount: 6 });
  beginAccountScope({ actor_user_id: 8 });
  expect([load().params, readBatchDraft('domestic', 'detail')]).toEqual([{}, {}]);
});

test('older and damaged drafts can be read', () => {
  const key = 'plrn.form.drafts.v1:account:actor-7';
  // The older form has the values directly under mode and page, without params and locked.
  sessionStorage.setItem(key, JSON.stringify({ 'domestic:poster': { prompt_a: 'X' } }));
  expect(load()).toEqual({ params: { prompt_a: 'X' }, locked: {} });
  // Nothing is stored for prompt_a_mini, so the value of prompt_a is used before the given
  // fallback.
  expect(draftFieldValue('poster', 'domestic', 'prompt_a_mini', 'none')).toBe('X');
  expect(draftFieldValue('poster', 'domestic', 'prompt_b', 'none')).toBe('none');
  // Text that isn't JSON counts as no draft and doesn't throw.
  sessionStorage.setItem(key, '{broken');
  expect(load()).toEqual({ params: {}, locked: {} });
});

test('a form is filled from its draft, secrets and skipped fields excepted', () => {
  const form = document.createElement('form');
  form.innerHTML = `
    <textarea name="prompt_a" disabled readonly></textarea>
    <select name="ratio"><option>1:1<option>3:4</select>
    <input name="password" type="password">
    <input name="token" data-secret="true">
    <input name="skipped" value="own">
    <input name="other" value="own">
  `;
  const params = { prompt_a: 'X', ratio: '3:4', password: 'p', token: 't', skipped: 's' };
  saveFormDraft('poster', 'domestic', params, { prompt_a: 'locked' });
  restoreFormDraft(form, 'poster', 'domestic', ['skipped']);
  // FormData leaves out disabled controls, so the presence of prompt_a also shows that it was
  // enabled. The field named other isn't in the draft and keeps its own value.
  expect([...new FormData(form)]).toEqual([
    ['prompt_a', 'locked'],
    ['ratio', '3:4'],
    ['password', ''],
    ['token', ''],
    ['skipped', 'own'],
    ['other', 'own'],
  ]);
  // Asked separately because FormData includes read-only fields as well.
  expect(form.querySelector('textarea')?.readOnly).toBe(false);
});
