/*
 * Renders the whole pose page in a real browser against a faked service and follows what a user
 * would see. The tests cover saving a paid picture while the page is hidden, leaving the pose
 * library with unconfirmed ticks, and changing the input while a folder is still being read. Each
 * test signs in as a different actor, which keeps the stored records of one account out of the
 * next test.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { ApiClient } from '../core/api/client/create-client.ts';
import { beginAccountScope } from '../core/base/account-scope.ts';
import { savingHost } from '../core/tasks/saving/saving-host.fixture.ts';
import { Layer } from '../ui/index.ts';
import { render } from '../ui/render.fixture.ts';
import { PoseStudioPage } from './pose-studio-page.tsx';
import { posePage } from './workspace/pose-page.fixture.ts';

test('a picture that was paid for before the program ended is saved without anybody opening the page', async () => {
  const { api } = posePage();
  const host = savingHost();
  vi.stubGlobal('pelorin', host);
  const session = { access_token: 't', actor_user_id: 7 };
  // The scope has to match the session, because stored requests are found under the account's key.
  beginAccountScope(session);
  const paid = {
    status: 'accepted',
    mainTaskId: 'v2_1',
    queryRoute: 'v2',
    body: { clientRequestId: 'a', mode: 'image' },
  };
  // Stands for what an earlier session left behind: an accepted request with a task, but no sign
  // that its picture was saved.
  localStorage.setItem('pose:pending:actor-7', JSON.stringify({ items: [paid] }));
  const apiClient = api as unknown as ApiClient;
  // Both the layer and the page are inactive, so the saving can't depend on the page being shown.
  render(
    <Layer active={false}>
      <PoseStudioPage apiClient={apiClient} session={session} businessMode="domestic" active={false} />
    </Layer>,
  );
  // Saving runs in the background after the render, hence the polling. The nested array means
  // exactly one call with one argument.
  await expect.poll(() => host.saveGeneratedImages.mock.calls).toMatchObject([[{ baseName: 'pose_studio_v2_1' }]]);
  vi.unstubAllGlobals();
});

test('the pose library asks before it drops newly ticked poses, and 取消 goes back to the confirmed ones', async () => {
  const { api } = posePage();
  const session = { access_token: 't', actor_user_id: 8 };
  beginAccountScope(session);
  render(
    <Layer>
      <PoseStudioPage apiClient={api as unknown as ApiClient} session={session} businessMode="domestic" active />
    </Layer>,
  );
  const library = page.getByRole('dialog', { name: '姿势库' });
  const open = () => page.getByRole('button', { name: '打开姿势库' }).click();
  const tick = (place: number) => library.getByRole('button', { name: `姿势 0${place}` }).click();
  // Pose 1 is confirmed before 2 and 3 are ticked, so the question counts 2 while the library
  // shows 3 selected.
  const question = page.getByText('勾选的 2 个姿势还没有确认');
  await open();
  await tick(1);
  await page.getByRole('button', { name: '确认选择' }).click();

  await open();
  await tick(2);
  await tick(3);
  // Both ways out must ask, and going on must keep the three ticks. The second round therefore
  // starts from the same state as the first.
  for (const leave of [
    () => userEvent.keyboard('{Escape}'),
    () => page.getByRole('button', { name: '关闭姿势库' }).click(),
  ]) {
    await leave();
    await expect.element(question).toBeVisible();
    await page.getByRole('button', { name: '继续选择' }).click();
    await expect.element(library.getByText(/^已选 3/)).toBeVisible();
  }
  // This button drops the new ticks at once, without the question.
  await library.getByRole('button', { name: '取消' }).click();
  await expect.element(library).not.toBeInTheDocument();
  expect(question.elements()).toEqual([]);

  // Only the confirmed pose is ticked, so there is nothing to ask.
  await open();
  await expect.element(library.getByText(/^已选 1/)).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(library).not.toBeInTheDocument();
});

test('while a slow folder is being read another one can be chosen, and a single photo asks for what it lacks', async () => {
  const { api } = posePage();
  const session = { access_token: 't', actor_user_id: 9 };
  beginAccountScope(session);
  const relativePath = vi.spyOn(File.prototype, 'webkitRelativePath', 'get');
  // Files made by a script have an empty relative path. This one puts them in a folder, as a real
  // folder choice would.
  relativePath.mockImplementation(function (this: File) {
    return `模特/${this.name}`;
  });
  // The first digest never settles, so the first folder stays in reading for as long as the test
  // needs. Later calls reach the real digest.
  const digest = vi.spyOn(crypto.subtle, 'digest').mockReturnValueOnce(new Promise(() => {}));
  render(
    <Layer>
      <PoseStudioPage apiClient={api as unknown as ApiClient} session={session} businessMode="domestic" active />
    </Layer>,
  );
  await page.getByText('文件夹批量', { exact: true }).click();
  // Looked up at each use, as the test switches the input mode in between.
  const inputOf = () => page.getByLabelText('选择模特图文件夹').element() as HTMLInputElement;
  const bring = (...names: string[]) => {
    const input = inputOf();
    // A file input takes its files only as a FileList, and a DataTransfer can supply one.
    const picked = new DataTransfer();
    for (const name of names) picked.items.add(new File([name], name, { type: 'image/png' }));
    input.files = picked.files;
    input.dispatchEvent(new Event('change', { bubbles: true }));
  };
  bring('慢.png');
  await expect.element(page.getByText('读取中')).toBeVisible();
  await page.getByText('单张模特图', { exact: true }).click();
  await expect.element(page.getByText('请先选择模特图片')).toBeVisible();
  await page.getByText('文件夹批量', { exact: true }).click();
  // Coming back from the single photo must not claim that no folder was chosen, since the slow one
  // is still being read.
  await expect.element(page.getByText('请先选择含模特图的文件夹')).not.toBeInTheDocument();
  // Cancelling the click keeps the browser's file dialog shut while still showing that the button
  // reached the input.
  const opened = vi.fn((event: Event) => event.preventDefault());
  inputOf().addEventListener('click', opened);
  await page.getByRole('button', { name: '选择文件夹' }).click();
  expect(opened).toHaveBeenCalledOnce();
  bring('甲.png', '乙.png');
  // The count comes from the second folder alone. The first one, still unread, neither blocks it
  // nor adds to it.
  await expect.element(page.getByText('2 张', { exact: true })).toBeVisible();
  digest.mockRestore();
  relativePath.mockRestore();
});
