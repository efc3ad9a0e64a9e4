/*
 * Lets two computers of one seller change the same library while requests or replies get lost,
 * then checks what each shows and what the service holds. The computers work in turn, and each new
 * sign-in is the moment when one sends what is pending and fetches the rest. The two sides need
 * not show the same list: a template deleted elsewhere stays on a computer that already had it.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { TemplateComputer } from './template-computer.ts';

let service: Service;
beforeEach(async () => {
  service = await startService();
});
afterEach(() => service.stop());

/** The names of what the service has, sorted. */
const onService = () =>
  service.state.records.templates
    .filter(({ deleted }) => !deleted)
    .map(({ fields }) => String(fields.name))
    .sort();

/**
 * Has to be called before the action it should hit. With drop-request the service never gets the
 * template; with drop-reply it has it, but the computer does not know.
 */
const loseNext = (method: string, kind: 'drop-request' | 'drop-reply') =>
  service.faults.order({ path: '/client/templates', method, kind });

test('two computers create and delete in turn, with and without a connection, and agree in the end', async () => {
  const office = new TemplateComputer(service);
  await office.signIn();
  expect(await office.save('春装')).toBe('已保存：春装');
  loseNext('POST', 'drop-request');
  expect(await office.save('夏装')).toBe('已保存：夏装，云端稍后同步');
  loseNext('POST', 'drop-reply');
  expect(await office.save('秋装')).toBe('已保存：秋装，云端稍后同步');
  loseNext('POST', 'drop-reply');
  await office.save('过季');
  await office.delete('过季');
  // On the service it looks different now: 夏装 never arrived, while 过季 did, as the other computer
  // will show.
  expect(await office.names()).toEqual(['夏装', '春装', '秋装']);

  // Nothing of this computer arrives any more, however long the other one takes to start.
  for (const method of ['POST', 'DELETE']) {
    service.faults.order({ path: '/client/templates', method, kind: 'drop-request', times: 99 });
  }
  const home = new TemplateComputer(service);
  await home.signIn();
  service.faults.clear();
  await expect.poll(home.names).toEqual(['春装', '秋装', '过季']);
  await home.delete('春装');
  // The deletion of 春装 must have arrived before the next fault is ordered, or that fault could
  // swallow it instead of the one for 秋装.
  await expect.poll(onService).not.toContain('春装');
  loseNext('DELETE', 'drop-request');
  await home.delete('秋装');
  loseNext('POST', 'drop-request');
  await home.save('冬装');
  await expect.poll(home.names).toEqual(['冬装', '过季']);

  // What was deleted elsewhere stays here, but is not sent again.
  await office.signIn();
  // The sign-in has sent 夏装 and the deletion of 过季. 秋装 is still here because its deletion by the
  // other computer was lost.
  await expect.poll(onService).toEqual(['夏装', '秋装']);
  await expect.poll(office.names).toEqual(['夏装', '春装', '秋装']);

  await home.signIn();
  // Now the pending 冬装 and the deletion of 秋装 have arrived too.
  await expect.poll(onService).toEqual(['冬装', '夏装']);
  await expect.poll(home.names).toEqual(['冬装', '夏装', '过季']);

  await office.signIn();
  // Four names against two on the service: 春装 and 秋装 were deleted elsewhere and stay.
  await expect.poll(office.names).toEqual(['冬装', '夏装', '春装', '秋装']);
  await home.signIn();
  await expect.poll(home.names).toEqual(['冬装', '夏装', '过季']);
  expect(onService()).toEqual(['冬装', '夏装']);
});

test('an edit reaches the other computer, and an edit of an old copy is sent only after the seller knows', async () => {
  const office = new TemplateComputer(service);
  await office.signIn();
  await office.save('春装');
  await office.rename('春装', '春装 2');
  await expect.poll(onService).toEqual(['春装 2']);

  const home = new TemplateComputer(service);
  await home.signIn();
  await expect.poll(home.names).toEqual(['春装 2']);
  const [row] = service.state.records.templates;
  // Changes the service's own record in place, as an edit from elsewhere would, so the copy on
  // this computer is out of date without its knowing.
  Object.assign(row ?? {}, { revision: 9, updatedAt: service.clock.iso(), fields: { ...row?.fields, name: '网页' } });
  await home.rename('春装 2', '春装 3');
  await home.page.getByText('模板已被更新，请先重新同步后再编辑。').waitFor();
  await home.shell.picture('template-changed-elsewhere');
  await home.page.getByText('网页', { exact: true }).waitFor();
  expect(onService()).toEqual(['网页']);
  // The form is still open and is not filled again; this second press sends the typed 春装 3 over
  // 网页.
  await home.page.getByRole('button', { name: '保存修改' }).click();
  await expect.poll(home.names).toEqual(['春装 3']);
  await expect.poll(onService).toEqual(['春装 3']);
});
