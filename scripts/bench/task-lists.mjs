/*
 * Sets up a timing of the task lists in two program windows that share one service. The service
 * gets its rows, and each window its local ones, before the sign-in, so they are there when the
 * lists are read. Each measurement pairs `own`, which drives the window with many rows, with
 * `bare`, the same step in the window that has none stored, and `before` brings the pages into the
 * state the step starts from. The windows stay open from one measurement to the next, until
 * cleanUp closes them.
 */
import { startService } from '../../service/service.ts';
import { launchProgram } from '../../tests/program/launch.ts';

/**
 * listedTask derives the ages from it too, so a change moves both the number of rows and how far
 * back they go.
 */
const serverRows = 2000;
const localRows = 120;

/** The lists of a busy seller's tasks beside those of a new account. */
export async function prepare() {
  const service = await startService({ samples: 'service/samples' });
  // Pushed straight into the state of the service before a window opens, so no list is read
  // without them.
  service.state.records.tasks.push(...Array.from({ length: serverRows }, (_, index) => listedTask(index)));
  const busy = await openProgram(
    service,
    'demo',
    Array.from({ length: localRows }, (_, index) => storedTask(index)),
  );
  // An empty array is still written to the storage here, so both windows go through the same
  // steps.
  const fresh = await openProgram(service, 'second', []);
  const signInAnew = () => Promise.all([busy.signInAnew(), fresh.signInAnew()]);
  await signInAnew();

  // Signs both windows in again, since a page that is already open would not open as for the first
  // time.
  const opening = (entry, name) => ({
    name: `${name}: ${localRows} local, ${serverRows} server rows`,
    before: signInAnew,
    own: () => busy.open(entry),
    bare: () => fresh.open(entry),
  });
  // comeBack needs the busy window to be on another page, and leaveAfterLook ends there.
  const comingBack = (entry, name) => ({
    name: `${name}: back after a look at its end`,
    before: () => busy.leaveAfterLook(entry),
    own: () => busy.comeBack(entry),
    bare: () => fresh.comeBack(entry),
  });
  return {
    measurements: [
      opening('历史记录', 'history'),
      comingBack('历史记录', 'history'),
      opening('统一任务队列', 'task centre'),
      comingBack('统一任务队列', 'task centre'),
    ],
    async cleanUp() {
      // The windows go first, one after the other, so that none is left with a stopped service.
      for (const { close } of [busy, fresh]) await close();
      await service.stop();
    },
  };
}

async function openProgram(service, account, tasks) {
  const { page, closeWindow } = await launchProgram({ service, entry: 'dist/host/chromium.js' });
  const signIn = async () => {
    await page.getByLabel('账号').fill(account);
    await page.getByPlaceholder('密码').fill('pelorin');
    await page.getByRole('button', { name: '登录' }).press('Enter');
  };
  // The function runs in the page and can't see `tasks`, so the list goes along as text. It is
  // stored while the sign-in form is still up, ahead of any page that shows tasks.
  await page.evaluate(
    (text) => localStorage.setItem('plrn.generation.tasks.v2:account:actor-1001', text),
    JSON.stringify(tasks),
  );
  await signIn();
  await page.getByRole('button', { name: '使用当前路径' }).click();
  return {
    /** The pages then open as if for the first time. */
    async signInAnew() {
      await page.getByRole('button', { name: '设置菜单' }).click();
      await page.getByRole('menuitem', { name: '退出' }).click();
      await signIn();
      await page.locator('nav').waitFor();
    },
    /** Resolves with the picture that shows the list as the service has it. */
    open: (entry) =>
      page.evaluate(async (title) => {
        // Click and wait share one call into the page, so the time holds no round trips between
        // them.
        document.querySelector(`nav [title="${title}"]`).click();
        // The frame callback runs before the browser paints and the timeout after it, so each turn
        // lets a picture appear. At least one passes before the text is looked at. Without a
        // visible layer, `?.` gives undefined, which doesn't match either, and the loop goes on.
        do await new Promise((shown) => requestAnimationFrame(() => setTimeout(shown)));
        while (
          !/已刷新/.test(
            document.querySelector('[data-layer]:not([hidden]) main [data-layer]:not([hidden])')?.textContent,
          )
        );
      }, entry),
    /** Scrolls to the last row and up again, and opens another page. */
    leaveAfterLook: (entry) =>
      page.evaluate(async (title) => {
        const shown = () => new Promise((next) => requestAnimationFrame(() => setTimeout(next)));
        document.querySelector(`nav [title="${title}"]`).click();
        await shown();
        const box = document.querySelector(
          '[data-layer]:not([hidden]) main [data-layer]:not([hidden]) table',
        ).parentElement;
        // scrollHeight is read anew each turn, in case rows are added on the way. The pixel of
        // tolerance is for fractional positions: with a height of 5000 and a view of 600, it ends
        // from a scrollTop of 4399 on.
        while (box.scrollTop + box.clientHeight < box.scrollHeight - 1) {
          box.scrollTop = box.scrollHeight;
          await shown();
          await shown();
        }
        box.scrollTop = 0;
        await shown();
        document.querySelector('nav [title="工作台首页"]').click();
        await shown();
      }, entry),
    /** Resolves with the first picture of the page. */
    comeBack: (entry) =>
      page.evaluate(async (title) => {
        document.querySelector(`nav [title="${title}"]`).click();
        await new Promise((shown) => requestAnimationFrame(() => setTimeout(shown)));
      }, entry),
    close: closeWindow,
  };
}

/** A finished picture of 图片生成. */
export function storedTask(index) {
  // Row 0 is from now and row 119 from 119 minutes ago, so the newest come first. The 24 rows
  // whose index divides by 5 have failed.
  const time = new Date(Date.now() - index * 60_000).toISOString();
  return {
    id: `domestic-multi-image-${index}`,
    taskId: `task_${index}`,
    storageAccountScope: 'actor-1001',
    businessMode: 'domestic',
    page: 'multi_image',
    workspace: '图片生成',
    title: '红帆布鞋',
    outputCount: '1',
    status: index % 5 ? '已完成' : '生成失败',
    progress: 100,
    message: '已自动保存 1 张图片',
    operator: '演示店铺',
    outputDir: 'D:\\素材\\Pelorin\\domestic\\multi_image',
    chargedPoints: '0.5',
    resultImages: [`https://media.pelorin.example/${index}.png`],
    createdAt: time,
    updatedAt: time,
  };
}

/** As the service remembers it. */
function listedTask(index) {
  // The other way round from storedTask: index 0 is 2000 minutes old and index 1999 one minute, so
  // the oldest come first.
  const createdAt = Date.now() - (serverRows - index) * 60_000;
  return {
    id: `task_${index}`,
    route: 'legacy',
    clientRequestId: `request-${index}`,
    accountId: 1001,
    model: 'image_gpt',
    workspace: 'poster',
    businessMode: 'domestic',
    body: {},
    outputs: [{ width: 1024, height: 1024, rows: 1, cols: 1 }],
    points: 50,
    createdAt,
    decidedAt: createdAt,
    readyAt: createdAt,
    outcome: 'complete',
  };
}
