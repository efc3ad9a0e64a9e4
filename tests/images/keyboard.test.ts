/*
 * Checks that the image form works from the keyboard and that typing after an order does not order
 * again. Both tests depend on where the page puts the focus, and they judge the outcome by the
 * files saved and, in the second, by the charges.
 */
import { expect, test } from 'vitest';
import { startService } from '../../service/service.ts';
import { launchProgram } from '../program/launch.ts';
import { ImagePage } from './image-page.ts';

test('a seller gets from the navigation to a saved picture by keyboard alone', async () => {
  const service = await startService();
  service.state.taskMs = 500;
  const program = await launchProgram({ service });
  const images = new ImagePage(program);
  await images.open();
  const { keyboard } = images.page;
  const focused = () => images.page.evaluate(() => document.activeElement?.textContent?.trim());

  const navigation = images.shell.navigation();
  // Keys pressed before the page has taken the focus would go to the wrong element, so each step
  // waits for it.
  await images.shell.untilPageHasFocus();
  await navigation.getByRole('button', { name: '工作台首页' }).press('Enter');
  await images.shell.heading().getByText('工作台首页').waitFor();
  await images.shell.untilPageHasFocus();
  await navigation.getByRole('button', { name: '图片生成', exact: true }).press('Enter');
  await images.shell.untilPageHasFocus();
  // No field is clicked first: the text reaches the prompt only if opening the page has put the
  // focus there.
  await keyboard.type('晨光里的红帆布鞋');
  for (let presses = 0; (await focused()) !== '立即生成图片'; presses += 1) {
    // Ends the search after 20 Tabs; otherwise a button that can't be reached would keep the loop
    // going.
    expect(presses).toBeLessThan(20);
    await keyboard.press('Tab');
  }
  await keyboard.press('Enter');
  // No count was chosen, so four is what the form starts with.
  await expect.poll(() => images.files().length).toBe(4);
  await program.closeWindow();
  await service.stop();
});

test('a seller who writes on after a click on 立即生成图片 has ordered once', async () => {
  const service = await startService();
  service.state.taskMs = 500;
  const program = await launchProgram({ service });
  const images = new ImagePage(program);
  await images.open();
  await images.fill({ model: 'Ombrix2.0', count: 1 });
  for (const ordered of [1, 2]) {
    await images.generate();
    await expect.poll(() => images.files().length).toBe(ordered);
    // A space presses a button that has the focus. If the focus stayed on the order button, the
    // spaces in this text would order again, and the charges below would exceed two.
    await images.page.keyboard.type(' hongse fanbuxie ');
  }
  expect(service.state.records.charges).toHaveLength(2);
  await program.closeWindow();
  await service.stop();
});
