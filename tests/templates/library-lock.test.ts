/*
 * Follows one library through being locked, reloaded and unlocked again with the sign-in password.
 * The steps build on each other: the template saved at the start has to vanish while the lock
 * holds and come back after the reset. At the end the service's sessions show what the password
 * check left there.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { TemplateComputer } from './template-computer.ts';

let service: Service;
beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.stop());

test('a locked library stays locked after a reload, and its owner can set a new password', async () => {
  const computer = new TemplateComputer(service);
  await computer.signIn();
  const { page, shell } = computer;
  await computer.save('春装');
  await shell.picture('template-library');
  await page.getByRole('button', { name: '设置密码锁' }).click();
  await page.getByLabel('新的模板库密码').fill('abcdef');
  await page.getByLabel('确认模板库密码').fill('abcdef');
  await page.getByRole('button', { name: '确认设置' }).click();
  await page.getByText('模板库密码锁已设置').waitFor();

  // The computer already has a program, so this second sign-in reloads the page, and the lock has
  // to come from what was stored.
  await computer.signIn();
  await page.getByText('模板库已锁定').waitFor();
  expect(await computer.names()).toEqual([]);
  await shell.picture('template-library-locked');
  await page.getByRole('button', { name: '忘记密码' }).click();
  await page.getByLabel('登录密码').fill('pelorin');
  await page.getByLabel('新的模板库密码').fill('ghijkl');
  await page.getByLabel('确认模板库密码').fill('ghijkl');
  await page.getByRole('button', { name: '验证并重置' }).click();
  await page.getByText('模板库密码已重置').waitFor();
  expect(await computer.names()).toEqual(['春装']);
  // The proof of the sign-in password neither ends the seller's sign-in nor stays behind.
  const { sessions } = service.state.records;
  // Comparing the filtered list with an empty one, instead of a count, prints the offending
  // sessions when this fails.
  expect(sessions.filter(({ replaced, deviceId }) => replaced || deviceId.includes('verify'))).toEqual([]);
});
