/*
 * Tests small parts of the forms in a real browser: bound fields, submit and feedback buttons,
 * pending requests, file previews and the output folder. Each test renders a part, acts on it as a
 * seller would or announces a change from outside, and then checks what is shown and what was
 * stored or called. An account scope begins before each test, and most renderings go through
 * show(), which has finished when it returns.
 */
import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { ApiClient } from '../core/api/client/create-client.ts';
import { beginAccountScope } from '../core/base/account-scope.ts';
import { rememberDefaultOutputRoot, rememberedOutputDir } from '../core/tasks/output-folders.ts';
import { createRuntime } from '../core/tasks/run-steps.ts';
import { render } from '../ui/render.fixture.ts';
import { pressElsewhere } from '../ui/second-click.fixture.ts';
import { DraftBoundInput } from './draft-bound-field.tsx';
import { FeedbackButton } from './feedback-button.tsx';
import { FilePreviewImage } from './file-preview-image.tsx';
import { loadFormDraft, notifyDraftFieldValue, saveFormDraft } from './form-drafts.ts';
import { PendingRequests } from './pending-requests.tsx';
import { SubmitActionButton } from './submit-action-button.tsx';
import { useToolOutputDir } from './use-tool-output-dir.ts';

/** Its effects have run as well when this returns, so that it hears what the test announces. */
const show = (content: ReactNode) => flushSync(() => render(content));

beforeEach(() => {
  beginAccountScope({ actor_user_id: 7 });
});

// Covers both directions: the field takes a stored or announced value, and what is typed goes into
// the draft.
test('a bound field follows its draft and writes into it', async () => {
  saveFormDraft('poster', 'domestic', { prompt_title: '夏装' });
  const field = (mode: 'domestic' | 'crossBorder') => (
    <DraftBoundInput label="标题" page="poster" businessMode={mode} name="prompt_title" defaultValue="新品" />
  );
  show(field('domestic'));
  const input = page.getByLabelText('标题');
  await expect.element(input).toHaveValue('夏装');

  // A change of another field comes first; the field must ignore it and follow the one with its
  // own name.
  notifyDraftFieldValue('prompt_other', '别的');
  notifyDraftFieldValue('prompt_title', '冬装');
  await expect.element(input).toHaveValue('冬装');

  await input.fill('春装');
  // The comparison is exact, so it also shows that the announced "prompt_other" was not stored.
  expect(loadFormDraft('poster', 'domestic').params).toEqual({ prompt_title: '春装' });

  // The draft was saved for the domestic mode. Under the other mode there is none, so the default
  // value appears.
  show(field('crossBorder'));
  await expect.element(input).toHaveValue('新品');
});

test('a submit button is blocked only until the task is sent', async () => {
  // Without preventDefault the browser would really send the form and load the page anew, which
  // would end the test. The listener can sit on the document because submit events bubble.
  const submit = vi.fn((event: Event) => event.preventDefault());
  document.addEventListener('submit', submit);
  const form = (status: 'uploading' | 'generating') => (
    <form>
      <SubmitActionButton label="开始生成（预计 1 点）" runtime={{ ...createRuntime(), status }} />
    </form>
  );
  show(form('uploading'));
  const button = page.getByRole('button');
  await expect.element(button).toHaveTextContent('上传素材');
  // The forced click does not wait for the button to become usable, as a normal one would.
  await button.click({ force: true });
  expect(submit).not.toHaveBeenCalled();

  show(form('generating'));
  // The anchors demand the whole text; a plain string would also be found as a part of a longer
  // one.
  await expect.element(button).toHaveTextContent(/^开始生成（预计 1 点）$/);
  pressElsewhere();
  await button.click();
  expect(submit).toHaveBeenCalledOnce();
  document.removeEventListener('submit', submit);
});

test('while a page is at work, what hasn’t left yet counts as under way, and can still be given up', async () => {
  const cancel = vi.fn();
  const requests = (['unknown', 'unconfirmed', 'quote_changed'] as const).map((generationSubmissionState) => ({
    generationSubmissionState,
  }));
  // Reads the statuses at once, without retrying, which works because show() has already rendered.
  // Each text is the sentence joined to the label of its button, if it has one.
  const counts = () =>
    page
      .getByRole('status')
      .elements()
      .map(({ textContent }) => textContent);
  show(<PendingRequests requests={requests} busy onCancel={cancel} />);
  expect(counts()).toEqual(['3 个任务处理中取消未提交请求']);
  await page.getByRole('button').click();
  expect(cancel).toHaveBeenCalledOnce();
  // The same three requests now split: one stays under way, and two count as neither sent nor
  // charged, so the cancel button stands with those two.
  show(<PendingRequests requests={requests} busy={false} onCancel={cancel} />);
  expect(counts()).toEqual(['1 个任务处理中', '2 个任务未提交、未扣点取消未提交请求']);
});

test('a feedback button shows the outcome for a moment and runs its action once', async () => {
  // Only the two timeout functions are faked, so the rest of the clock runs on.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Registered right away, so that the real timers come back even if a later check fails.
  onTestFinished(() => void vi.useRealTimers());
  let finish = (_text: string) => {};
  const action = vi.fn(() => new Promise<string>((resolve) => (finish = resolve)));
  show(
    <>
      <FeedbackButton action={action}>删除</FeedbackButton>
      <FeedbackButton action={() => Promise.reject(new Error('Failed to fetch'))}>同步</FeedbackButton>
    </>,
  );
  await page.getByText('删除').click();
  // The first action is still open, because finish has not been called, so this second press must
  // not start another.
  await page.getByText('删除').click();
  expect(action).toHaveBeenCalledOnce();
  finish('已取消');
  await expect.element(page.getByText('已取消')).toBeVisible();
  // The timers are run at every poll, since the one that ends the outcome may be set a little
  // later than the first poll. runAllTimers returns vi, which is truthy, so the query after it is
  // what gets checked.
  await expect.poll(() => vi.runAllTimers() && page.getByText('删除').query()).toBeVisible();

  // A rejected action shows its error too, here as a sentence for the seller and not as the
  // browser's own message.
  await page.getByText('同步').click();
  await expect.element(page.getByText('网络连接失败，请检查网络后重试')).toBeVisible();
});

test('a picked file is shown, and its address ends with it', async () => {
  // Both files have the same content; being different File objects is what must lead to a new
  // address.
  const file = (name: string) =>
    new File(['<svg xmlns="http://www.w3.org/2000/svg"/>'], name, { type: 'image/svg+xml' });
  show(<FilePreviewImage file={file('a.svg')} alt="商品图" />);
  const image = page.getByAltText('商品图');
  await expect.element(image).toHaveAttribute('src', expect.stringMatching(/^blob:/));
  const first = image.element().getAttribute('src') ?? '';

  show(<FilePreviewImage file={file('b.svg')} alt="商品图" />);
  await expect.element(image).not.toHaveAttribute('src', first);
  // Fetching a blob address fails once it has been revoked, so this shows that the old one was
  // released and not just replaced.
  await expect(fetch(first)).rejects.toThrow();
});

/**
 * The two buttons stand for the two ways of calling choose: for now, and to be remembered.
 */
function OutputFolder() {
  const [folder, choose] = useToolOutputDir('white', { apiClient: {} as ApiClient, businessMode: 'domestic' });
  return (
    <>
      <output>{folder}</output>
      <button type="button" onClick={() => choose('D:\\once', false)}>
        一次
      </button>
      <button type="button" onClick={() => choose('D:\\always')}>
        以后
      </button>
    </>
  );
}

test('a page keeps its folder until the seller sets a new root', async () => {
  show(<OutputFolder />);
  const folder = page.getByRole('status');
  await page.getByText('一次').click();
  await expect.element(folder).toHaveTextContent('D:\\once');
  // The folder is shown but not remembered, because choose was called with false.
  expect(rememberedOutputDir('white', 'domestic')).toBe('');
  await page.getByText('以后').click();
  expect(rememberedOutputDir('white', 'domestic')).toBe('D:\\always');
  // The hook hears of the new root and reads its folder again. The result is built from root, mode
  // and page, and it takes the place even of the folder remembered just before.
  rememberDefaultOutputRoot('E:\\results');
  await expect.element(folder).toHaveTextContent('E:\\results\\domestic\\white');
});
