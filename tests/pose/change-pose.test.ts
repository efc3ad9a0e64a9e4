/*
 * Runs the pose page against a local service and compares three views of one order: the cards on
 * the wall, the files in the seller's folder and the charges the service recorded. Each test gets
 * a fresh service, so its charges start from none. The length of a task and the faults are set
 * before an order is placed, since they decide what state the program is in when the test goes on.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { launchProgram } from '../program/launch.ts';
import { PosePage } from './pose-page.ts';

let service: Service;

beforeEach(async () => {
  service = await startService();
  service.state.taskMs = 500;
});
afterEach(() => service.stop());

async function open(home?: string) {
  const program = await launchProgram({ service, ...(home && { home }) });
  const poses = new PosePage(program);
  await poses.open();
  return { program, poses };
}

const patiently = { timeout: 200_000 };
/**
 * Refunded charges are left out, so a count of two means two pictures that stay paid. It reads the
 * records anew at each call, which is what lets it be polled.
 */
const charges = () => service.state.records.charges.filter(({ refunded }) => !refunded);
const hour = 3_600_000;

// One model has a fixed price, the other is asked for it.
test.each(['Ombrix3.5', 'Ombrix2.1'])(
  'a photo and two poses of the library become two pictures of %s',
  async (model) => {
    const { program, poses } = await open();
    await poses.start().waitFor();
    await poses.shell.picture('pose-page-empty');
    await poses.bringPhoto();
    await poses.choosePoses('双手叉腰', '侧身坐姿');
    await poses.page.getByLabel('现有图片模型').selectOption({ label: model });
    await poses.order();
    // The wall and the folder are polled apart, because a picture may show before its file is
    // written.
    await expect.poll(poses.pictures, patiently).toBe(2);
    await poses.cards('姿势 2').filter({ hasText: '姿势库：侧身坐姿' }).waitFor();
    await expect.poll(() => poses.files().length, patiently).toBe(2);
    expect(charges()).toHaveLength(2);
    await poses.shell.picture('pose-page-done');
    expect(poses.shell.errors).toEqual([]);
    await program.closeWindow();
  },
);

test('what was sent before the program was killed is saved before its page opens, and paid once', async () => {
  // No task can end by itself within the test, so nothing is finished when the program is killed.
  service.state.taskMs = hour;
  const { program, poses } = await open();
  await poses.bringPhoto();
  await poses.choosePoses('双手叉腰', '侧身坐姿');
  // The reply to one of the requests never arrives.
  service.faults.order({ path: 'pose/generate', kind: 'hold-reply' });
  await poses.order();
  // Both requests have to be charged before the kill; killed earlier, the program might not have
  // sent the second one at all.
  await expect.poll(() => charges().length, patiently).toBe(2);
  await program.crash();
  service.faults.clear();

  // Lets the tasks end on the service while no program is running. The second launch gets the same
  // home, where it finds what the first one left.
  service.clock.advance(hour);
  const again = await launchProgram({ service, home: program.home });
  const found = new PosePage(again);
  // Only enters the shell and doesn't open the pose page, so the files that appear next were saved
  // without it.
  await found.shell.enter();
  await expect.poll(() => found.files().length, patiently).toBe(2);
  await found.turnTo();
  await expect.poll(found.pictures, patiently).toBe(2);
  expect(charges()).toHaveLength(2);
  await again.closeWindow();
});

test('of two text runs, one right after the other, both pictures are saved', async () => {
  // Long enough that the first run can still be under way when the second is ordered.
  service.state.taskMs = 4000;
  const { program, poses } = await open();
  await poses.bringPhoto();
  await poses.selectMode('文字换姿');
  for (const words of ['双手叉腰', '侧身回眸']) {
    await poses.page.getByRole('textbox', { name: '生成提示词' }).fill(words);
    await poses.order();
    // `and` needs one element that is both the start button and not busy. Without this wait the
    // second text could be typed while the first order is still being sent.
    await poses.start().and(poses.page.locator(':not([aria-busy=true])')).waitFor();
    await poses.shell.picture(`pose-text-${words}`);
  }
  await expect.poll(() => poses.files().length, patiently).toBe(2);
  expect(charges()).toHaveLength(2);
  await program.closeWindow();
});

test('a new run comes into view after the wall has moved down to a text run', async () => {
  const { program, poses } = await open();
  // A low window, so that the wall has to scroll to bring a run into view.
  await poses.page.setViewportSize({ width: 1100, height: 720 });
  await poses.bringPhoto();
  await poses.choosePoses('双手叉腰');
  await poses.order();
  await expect.poll(poses.pictures, patiently).toBe(1);
  await poses.selectMode('文字换姿');
  await poses.page.getByRole('textbox', { name: '生成提示词' }).fill('侧身回眸');
  await poses.order();
  // Distance of the first matching card from the top of the window. It is undefined while no card
  // is laid out, and the poll then simply tries again.
  const top = async () => (await poses.cards('姿势 1').first().boundingBox())?.y;
  // Below 100 the card has moved up to the edge or out of sight; the next run has to bring it back
  // down past that mark.
  await expect.poll(top, patiently).toBeLessThan(100);

  await poses.selectMode('以图换姿');
  await poses.choosePoses('侧身坐姿');
  await poses.order();
  await expect.poll(top, patiently).toBeGreaterThan(100);
  await program.closeWindow();
});

test('without points the seller reads why, and orders the same after a recharge', async () => {
  const seller = service.state.account(1001);
  const before = seller.image;
  seller.image = 0;
  const { program, poses } = await open();
  await poses.bringPhoto();
  await poses.choosePoses('双手叉腰');
  await poses.order();
  await poses.cards('点数不足，请充值后再试').waitFor();
  await poses.shell.picture('pose-page-failed');

  seller.image = before;
  await poses.order();
  await expect.poll(() => poses.files().length, patiently).toBe(1);
  // One charge for two orders: the one refused for lack of points left none standing.
  expect(charges()).toHaveLength(1);
  await program.closeWindow();
});
