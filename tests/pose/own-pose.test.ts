/*
 * Follows pictures that the seller uploads as poses, from the upload in the library to their use
 * in an order, and checks what each stage costs. The second test kills the program while a
 * confirmation is still unanswered and restarts it on the same home, where the pose has to become
 * ready without a second charge.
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
 * The points of every charge in the order they were made, refunded ones included, so a repeated
 * payment shows even if it was given back.
 */
const charges = () => service.state.records.charges.map(({ points }) => points);

test('a picture of the seller becomes a pose and is used', async () => {
  const { program, poses } = await open();
  await poses.bringPhoto();
  await poses.page.getByRole('button', { name: '打开姿势库' }).click();
  await poses.page.getByRole('tab', { name: /我的上传/ }).click();
  await poses.bringPoses('walk.jpg', 'jump.jpg');
  await poses.shell.picture('pose-own-uploading');
  await poses.page.getByText('已选 2/10 按选择顺序分别生成').waitFor();
  await poses.shell.picture('pose-own-ready');
  await poses.page.getByRole('button', { name: '确认选择' }).click();
  await poses.order();
  await expect.poll(() => poses.files().length, patiently).toBe(2);
  // 50 for each of the two poses, then 150 for each of the two pictures made with them.
  expect(charges()).toEqual([50, 50, 150, 150]);
  await poses.shell.picture('pose-own-used');
  expect(poses.shell.errors).toEqual([]);
  await program.closeWindow();
});

test('a pose that is being confirmed when the program is killed costs its points once', async () => {
  const { program, poses } = await open();
  await poses.page.getByRole('button', { name: '打开姿势库' }).click();
  await poses.page.getByRole('tab', { name: /我的上传/ }).click();
  service.faults.order({ path: 'mannequin/confirm', method: 'POST', kind: 'hold-reply' });
  await poses.bringPoses('walk.jpg');
  // Waits until the service has charged the confirmation. Its reply is held back, so the program
  // is killed without knowing that it has paid.
  await expect.poll(charges, patiently).toEqual([50]);
  await program.crash();
  service.faults.clear();

  const again = await open(program.home);
  await again.poses.page.getByRole('button', { name: '打开姿势库' }).click();
  await again.poses.page.getByRole('tab', { name: /我的上传/ }).click();
  await again.poses.page.getByText('姿势已经就绪').waitFor();
  // The pose may be ready while the note about work in progress still stands; the charges are
  // final only once that is gone too.
  await expect.poll(() => again.poses.page.getByText('张姿势正在处理').count(), patiently).toBe(0);
  expect(charges()).toEqual([50]);
  await again.program.closeWindow();
});
