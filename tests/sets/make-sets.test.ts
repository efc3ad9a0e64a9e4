/*
 * Orders product sets through the page as a seller would and compares three things: what the page
 * says, what lies in the seller's folder and what the service has recorded. SetDesigner does the
 * clicking, while the service's lists of charges, tasks and analyses show whether anything was
 * ordered twice. Each test gets a fresh service, and a restart reuses the home of the first
 * program, so that the next one finds what was stored there. Long tasks are ended by moving the
 * service's clock instead of waiting.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { launchProgram } from '../program/launch.ts';
import { ShellPage } from '../program/shell-page.ts';
import { SetDesigner } from './set-designer.ts';

let service: Service;

beforeEach(async () => {
  service = await startService();
  // One second for a task; the two tests about restarts raise it to an hour, so that the program
  // is gone before a task can end.
  service.state.taskMs = 1_000;
});
afterEach(() => service.stop());

async function open(home?: string) {
  const program = await launchProgram({ service, ...(home && { home }) });
  const sets = new SetDesigner(program);
  await sets.open();
  return { program, sets };
}

/**
 * Reads the records anew on every call, which lets expect.poll take the function itself.
 */
const charges = () => service.state.records.charges.filter(({ refunded }) => !refunded);
const patiently = { timeout: 200_000 };

test('a seller has prompts written, makes a set of twelve and one of four, and one picture anew', async () => {
  const { program, sets } = await open();
  await sets.shell.picture('designer-empty');
  await sets.addPhotos('thermos-white.jpg', 'mug-sand.jpg');
  await sets.choose('套图数量', '12 张');
  await sets.choose('模型', 'Ombrix3.5');
  await sets.button('分析商品图').click();
  await sets.state().getByText('分析成功').waitFor();
  await expect.poll(() => sets.prompt(2).textContent()).toMatch(/^卖点图/);
  await sets.prompt(5).fill('@图片2 放在晨光里');
  await sets.prompt(6).fill('@');
  await sets.page.keyboard.press('Enter');
  // Enter has completed the mention and left a space behind it. Without that space the digit typed
  // here would turn 图片1 into 图片12.
  await sets.page.keyboard.type('2 只并排');
  expect(await sets.prompt(6).textContent()).toBe('@图片1 2 只并排');
  await sets.shell.picture('designer-prompts');

  await sets.order();
  await sets.prompt(1).press('End');
  await sets.page.keyboard.type('，这是下一套的', { delay: 50 });
  await sets.says('全部生成完成').waitFor(patiently);
  // The expected names are sorted as text: 1.png, 10.png, 11.png, 12.png, 2.png and so on.
  expect(sets.files()).toEqual([Array.from({ length: 12 }, (_, place) => `${place + 1}.png`).sort()]);
  expect(charges()).toHaveLength(12);
  await expect.poll(sets.pictures, patiently).toBe(12);
  await sets.shell.picture('designer-done');

  await sets.choose('套图数量', '4 张');
  await sets.choose('模型', 'Ombrix3.0');
  await sets.button('分析商品图').click();
  await sets.shell.picture('designer-replace');
  await sets.button('分析并替换').click();
  await sets.state().getByText('分析成功').waitFor();
  await sets.choose('图片比例', '3:4');
  await sets.order();
  // 12 charges from the first set and 4 from this one. Waiting for all 16 makes sure that the last
  // four tasks, read next, belong to the second set.
  await expect.poll(charges, patiently).toHaveLength(16);
  const ordered = service.state.records.tasks.slice(-4);
  expect(ordered.map(({ body }) => body.aspect_ratio)).toEqual(Array(4).fill('3:4'));
  await sets.says('全部生成完成').waitFor(patiently);
  await sets.makeAnew(3);
  await expect.poll(charges, patiently).toHaveLength(17);
  await sets.says('全部生成完成').waitFor(patiently);
  // The picture made anew gets a folder of its own, so the 17 charges stand as 4 + 1 + 12 files.
  expect(sets.files().map(({ length }) => length)).toEqual([4, 1, 12]);
  expect(sets.shell.errors).toEqual([]);
  await program.closeWindow();
});

test('an analysis is ordered once, whenever the program dies', async () => {
  service.state.taskMs = 3_600_000;
  const { program, sets } = await open();
  await sets.addPhotos('thermos-white.jpg');
  await sets.button('分析商品图').click();
  await sets.says('分析中，任务仍在后台处理中').waitFor();
  await program.untilOnDisk();
  await program.crash();
  service.clock.advance(3_600_000);

  const later = await open(program.home);
  await later.sets.state().getByText('分析成功').waitFor();
  await expect.poll(() => later.sets.prompt(4).textContent()).toMatch(/^收尾图/);

  // The reply to this one never comes.
  await later.sets.addPhotos('mug-sand.jpg');
  service.faults.order({ path: '/analyze', kind: 'hold-reply' });
  await later.sets.button('分析商品图').click();
  // The service has taken the order although its reply is held, so the crash leaves the program
  // without knowing the outcome.
  await expect.poll(() => service.state.records.analyses).toHaveLength(2);
  await later.program.crash();
  service.faults.clear();
  const last = await open(program.home);
  await last.sets.says(/提交结果尚未确认/).waitFor();
  await last.sets.addPhotos('mug-sand.jpg');
  // A photo is there again, so the button is not disabled for want of one.
  expect(await last.sets.button('分析商品图').isDisabled()).toBe(true);
  expect(service.state.records.analyses).toHaveLength(2);
  await last.sets.write(4);
  expect(await last.sets.button('生成套图').isEnabled()).toBe(true);
  await last.program.closeWindow();
});

test('a set that was being made when the program was closed ends without its page being opened', async () => {
  service.state.taskMs = 3_600_000;
  const { program, sets } = await open();
  await sets.addPhotos('thermos-white.jpg');
  await sets.write(4);
  await sets.order();
  await expect.poll(charges, patiently).toHaveLength(4);
  await program.closeWindow();
  service.clock.advance(3_600_000);

  const later = await launchProgram({ service, home: program.home });
  // Enters through the shell alone, because SetDesigner.open would go to the page that must stay
  // unopened here.
  await new ShellPage(later.page).enter();
  await later.page.getByRole('row', { name: '详情页套图 · 4 张' }).getByText('已完成').waitFor();
  await later.closeWindow();
});
