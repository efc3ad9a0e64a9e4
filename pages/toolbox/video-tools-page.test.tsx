/*
 * Renders the page and its job cards in a browser, with a client made of just the calls that a
 * test needs. The tests press, drop and choose as a seller would and then look at the texts, the
 * radios and the file names that result. A new account scope is begun before each rendering of the
 * page, since the page compares a handed-over request with the current one. The last two tests
 * need no account, as they render a single card from a parsed job.
 */
import { flushSync } from 'react-dom';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { ApiClient } from '../core/api/client/create-client.ts';
import { beginAccountScope } from '../core/base/account-scope.ts';
import type { Fields } from '../core/base/read-first.ts';
import type { VideoToolPreset } from '../forms/workspace-page.ts';
import { drop } from '../ui/drop.fixture.ts';
import { render } from '../ui/render.fixture.ts';
import { pressElsewhere } from '../ui/second-click.fixture.ts';
import { ToolJobCard } from './tool-job-card.tsx';
import { parseVideoToolJob } from './tool-jobs.ts';
import { VideoToolsPage } from './video-tools-page.tsx';

test('that the same job is under way is said until it has ended', async () => {
  const session = { access_token: 't', actor_user_id: 7 };
  beginAccountScope(session);
  // This one record plays the job at the service. Submitting writes the request id into it, the
  // list shows it from then on, and the test ends the job by changing its status.
  const job: Fields = { job_id: 'j1', tool: 'enhance_fast', resolution: '1080p', status: 'queued' };
  const apiClient = {
    prepareVideoToolsUpload: async () => ({ uploadUrl: 'https://up.example', objectKey: 'o' }),
    uploadVideoToolsFile: async () => {},
    completeVideoToolsUpload: async () => ({ asset_id: 'a' }),
    // The quote takes tool and resolution from the job, so it fits the page's first choice,
    // enhance_fast at 1080p. Without a fitting quote the button would stay disabled.
    prepareVideoTool: async () => ({ preparation_id: 'p', status: 'ready', quotes: [{ ...job, points: 6 }] }),
    getVideoToolsCapabilities: async () => ({}),
    listVideoToolJobs: async () => ({ items: job.client_request_id ? [{ ...job }] : [] }),
    // The page gets a copy, so the status that is changed below reaches it through the list and
    // not through this object.
    submitVideoTool: async ({ client_request_id }: Fields) => ({ ...Object.assign(job, { client_request_id }) }),
  } as unknown as ApiClient;
  const inputs = { businessMode: 'domestic', apiClient, session, active: true, openRequest: undefined } as const;
  render(<VideoToolsPage {...inputs} onTaskSettled={() => {}} />);
  await page.getByLabelText('上传视频').upload(new File(['x'], '杯.mp4', { type: 'video/mp4' }));

  const press = page.getByRole('button', { name: '开始处理' });
  await press.click();
  await expect.element(page.getByText('排队中').first()).toBeVisible();
  pressElsewhere();
  await press.click();
  const refusal = page.getByText('同样的任务正在处理，完成后会显示在这里');
  await expect.element(refusal).toBeVisible();
  job.status = 'failed';
  // The refreshed list brings the failed job, which no longer bars the order, and the refusal goes
  // without another press.
  await page.getByRole('button', { name: '刷新' }).click();
  await expect.element(page.getByText('处理失败').first()).toBeVisible();
  await expect.element(refusal).not.toBeInTheDocument();
});

test('a film that is dropped on the shown one takes its place, and another speed keeps the resolution', async () => {
  const session = { access_token: 't', actor_user_id: 7 };
  beginAccountScope(session);
  const apiClient = {
    // An upload that never ends keeps the page at the chosen file. The resolutions therefore come
    // from the tool, with no preparation to narrow them.
    prepareVideoToolsUpload: () => new Promise(() => {}),
    getVideoToolsCapabilities: async () => ({}),
    listVideoToolJobs: async () => ({ items: [] }),
  } as unknown as ApiClient;
  const inputs = { businessMode: 'domestic', apiClient, session, active: true } as const;
  render(<VideoToolsPage {...inputs} openRequest={undefined} onTaskSettled={() => {}} />);
  await page.getByLabelText('上传视频').upload(new File(['x'], '杯.mp4', { type: 'video/mp4' }));
  const shown = page.getByTitle('杯.mp4');
  await expect.element(shown).toBeVisible();
  await drop(shown.element(), ['film.mp4']);
  await expect.element(page.getByTitle('film.mp4')).toBeVisible();
  await expect.element(shown).not.toBeInTheDocument();

  // The order matters: 4K isn't what the page starts with, so it can only still be checked after
  // the change of speed if it was carried over.
  await page.getByText('4K', { exact: true }).click();
  await page.getByText('标准', { exact: true }).click();
  await expect.element(page.getByRole('radio', { name: '标准' })).toBeChecked();
  await expect.element(page.getByRole('radio', { name: '4K' })).toBeChecked();
});

test('whoever comes back to the open tab finds his choice, and a film that is handed over chooses anew', async () => {
  const session = { access_token: 't', actor_user_id: 7 };
  // The page ignores a request whose generation differs from that of the current account, so each
  // one has to carry this number.
  const { generation: accountGeneration } = beginAccountScope(session);
  const apiClient = {
    getVideoToolsCapabilities: async () => ({}),
    listVideoToolJobs: async () => ({ items: [] }),
  } as unknown as ApiClient;
  const inputs = { businessMode: 'domestic', apiClient, session, active: true, onTaskSettled() {} } as const;
  let id = 0;
  const comeBy = async (preset: VideoToolPreset) => {
    // The id grows with each visit, because the page passes over a request whose id it has just
    // applied.
    const openRequest = { ...preset, accountGeneration, id: ++id };
    flushSync(() => render(<VideoToolsPage {...inputs} openRequest={openRequest} />));
    // What it changes shows with the next picture.
    await new Promise((shown) => requestAnimationFrame(() => setTimeout(shown)));
  };
  const chosen = () =>
    page
      .getByRole('radio', { checked: true })
      .elements()
      .map((radio) => radio.closest('label')?.textContent);

  await comeBy({ tool: 'erase_standard' });
  await page.getByText('精细', { exact: true }).click();
  // The request names erase_standard, but it stays within the open tab and brings no film, so the
  // finer effect remains chosen.
  await comeBy({ tool: 'erase_standard' });
  await expect.poll(chosen).toEqual(['精细']);

  // This tool belongs to another tab, so both tool and resolution are chosen anew.
  await comeBy({ tool: 'enhance_fast' });
  await expect.poll(chosen).toEqual(['快速', '1080P']);
  await page.getByText('标准', { exact: true }).click();
  await page.getByText('4K', { exact: true }).click();
  await comeBy({ tool: 'enhance_fast' });
  await expect.poll(chosen).toEqual(['标准', '4K']);
  // A source resets the choice even within the same tab. The choice is set before the film is
  // fetched, so it doesn't matter that this client can't upload one.
  await comeBy({ tool: 'enhance_fast', source: { url: 'https://media.example/1.mp4', name: '杯' } });
  await expect.poll(chosen).toEqual(['快速', '1080P']);
});

test('a card of two sounds says which of them was saved', async () => {
  vi.stubGlobal('pelorin', { saveVideoToolResult: async () => ({ ok: true }) });
  // Each output has its own save button in this order. The first belongs to the voice, so the
  // message has to name that and not the background.
  const outputs = ['voice', 'background'].map((kind) => ({ kind, url: `https://media.example/${kind}.mp3` }));
  const job = parseVideoToolJob({ job_id: 'j1', tool: 'separate_voice', status: 'succeeded', outputs });
  render(<ToolJobCard job={job} />);
  await page.getByRole('button', { name: '保存' }).first().click();
  await expect.element(page.getByText('人声已保存')).toBeVisible();
  vi.unstubAllGlobals();
});

// The name begins with the label of the tool's tab, 视频高清 for enhance_fast. A tool that is in no
// tab gets the general 视频处理 instead.
test.each([
  ['enhance_fast', '视频高清-处理后视频-0.mp4'],
  ['another', '视频处理-处理后视频-0.mp4'],
])('a film of %s that the service gives no name is saved as %s', async (tool, name) => {
  const saveVideoToolResult = vi.fn(async () => ({ ok: true }));
  vi.stubGlobal('pelorin', { saveVideoToolResult });
  const outputs = [{ kind: 'video', url: 'https://media.example/1.mp4' }];
  render(<ToolJobCard job={parseVideoToolJob({ job_id: 'j1', tool, status: 'succeeded', outputs })} />);
  await page.getByRole('button', { name: '保存视频' }).click();
  expect(saveVideoToolResult).toHaveBeenCalledWith(expect.objectContaining({ fileName: name }));
  vi.unstubAllGlobals();
});
