/*
 * Runs the way of a template through real form fields in a browser: collecting a payload from the
 * open tab, then applying a saved one to the page. Applying writes into the DOM, tells React
 * through events, stores the draft with its locks and announces the change, so the tests look at
 * the rendered fields as well as at the draft. The last test adds a `WorkspaceForm`, which writes
 * the draft itself when its fields change.
 */
import { useState } from 'react';
import { flushSync } from 'react-dom';
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { Layer } from '../../ui/index.ts';
import { render } from '../../ui/render.fixture.ts';
import { loadFormDraft } from '../form-drafts.ts';
import { mergeTemplateDraftValues } from '../prompts/locked-values.ts';
import { WorkspaceForm } from '../workspace-form.tsx';
import { applySavedTemplateToCurrentDraft, templateAppliedEventName } from './apply-template.ts';
import { collectCurrentTemplatePayload } from './template-payload.ts';
import { normalizeTemplateRecord, type TemplateRecord } from './template-record.ts';

beforeEach(() => {
  // What a template leaves in storage lies under keys that belong to an account, so one is set
  // before each test.
  beginAccountScope({ actor_user_id: 7 });
});

/**
 * A controlled input that repeats its state below. Were the value written without React noticing,
 * the paragraph would still read 旧.
 */
function PromptField() {
  const [text, setText] = useState('旧');
  return (
    <label>
      提示词
      <input name="prompt_模板提示词" value={text} onChange={(event) => setText(event.target.value)} />
      <p>将发送：{text}</p>
    </label>
  );
}

test('a template holds the form of the tab in use, without secrets, ticks and folders', async () => {
  // The payload is collected on a click, once both layers stand in the document.
  const save = vi.fn(() => collectCurrentTemplatePayload());
  render(
    <>
      <Layer>
        <textarea name="prompt_a" defaultValue=" 海边 " />
        <input name="param_2_输出目录" defaultValue="D:" />
        <input name="template_protected" type="checkbox" defaultChecked />
        <input name="pin" type="password" defaultValue="1234" />
        <input name="phone" data-secret="true" defaultValue="138" />
        <select name="param_1_比例" defaultValue="3:4">
          <option>3:4</option>
        </select>
        <button type="button" onClick={save}>
          保存模板
        </button>
      </Layer>
      <Layer active={false}>
        <input name="prompt_a" defaultValue="另一个" />
        <input name="name" defaultValue="子账号" />
      </Layer>
    </>,
  );
  await page.getByText('保存模板').click();
  // The text arrives trimmed. The folder, the tick, the password and the field marked as secret
  // are missing, and so is 另一个 from the inactive layer.
  expect(save).toHaveReturnedWith({ prompt_a: '海边', param_1_比例: '3:4' });
});

test('an applied template fills all open fields, becomes the draft and wins when the form is sent', async () => {
  render(
    <>
      <PromptField />
      <input name="prompt_模板提示词" type="password" />
      <textarea name="prompt_模板提示词" />
    </>,
  );
  const field = page.getByLabelText('提示词');
  await expect.element(field).toHaveValue('旧');
  const applied = vi.fn();
  window.addEventListener(templateAppliedEventName, (event) => applied((event as CustomEvent).detail), { once: true });

  // The payload says just `prompt`; on the poster page the aliases turn that into `prompt_模板提示词`,
  // the name that the fields above carry.
  const template = normalizeTemplateRecord({ id: '1', name: '夏天', payload: { prompt: '海边' } }) as TemplateRecord;
  // Three fields share the name, but the password input is skipped, which leaves the text input
  // and the textarea.
  expect(applySavedTemplateToCurrentDraft('poster', 'domestic', template)).toBe(2);
  await expect.element(field).toHaveValue('海边');
  await expect.element(page.getByText('将发送：海边')).toBeVisible();
  expect(applied).toHaveBeenCalledWith({ page: 'poster', businessMode: 'domestic' });

  // The submission holds a later text than the template. The lock replaces it both in `params` and
  // in `prompt`, while the ratio, which the template doesn't name, stays.
  const submission = { params: { prompt_模板提示词: '改过', 比例: '1:1' }, prompt: '改过', locked: {} };
  expect(mergeTemplateDraftValues('poster', 'domestic', submission)).toMatchObject({
    params: { prompt_模板提示词: '海边', 比例: '1:1' },
    prompt: '海边',
  });
  // Another page has no locks from this template, and then the very same object comes back, not a
  // copy.
  expect(mergeTemplateDraftValues('white', 'domestic', submission)).toBe(submission);
});

test('the form that a template fills keeps all of its locks', () => {
  const nothing = () => {};
  // Applying looks the fields up in the document at once, so they have to be committed before the
  // next statement.
  flushSync(() =>
    render(
      <WorkspaceForm
        page="detail"
        businessMode="domestic"
        outputDir=""
        onOutputDirChange={nothing}
        onSubmit={nothing}
        button={null}
      >
        <input name="prompt_a" />
        <input name="prompt_b" />
      </WorkspaceForm>,
    ),
  );
  const payload = { prompt_a: '海边', prompt_b: '山里' };
  const template = normalizeTemplateRecord({ id: '1', name: '夏天', payload }) as TemplateRecord;
  // Each filled field fires input and change events, upon which the form saves a draft without
  // locks. Both locks survive because the template's draft is saved after the last field; saved
  // earlier, it would be overwritten.
  expect(applySavedTemplateToCurrentDraft('detail', 'domestic', template)).toBe(2);
  expect(loadFormDraft('detail', 'domestic').locked).toMatchObject(payload);
});
