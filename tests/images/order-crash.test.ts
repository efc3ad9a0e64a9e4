/*
 * Runs the shared crash points against the order pages named in the table below. Each case fills a
 * page, orders, kills the program at the given point and restarts it in the same home. The
 * restarted program must deliver one file for each charge made before the crash and add no charge
 * of its own.
 */
import { expect, test } from 'vitest';
import { type Service, startService } from '../../service/service.ts';
import { crashPoints } from '../program/crash-points.ts';
import { launchProgram } from '../program/launch.ts';
import { until } from '../program/until.ts';
import { OrderPage, type OrderPageName } from './order-page.ts';
import { areTasksSaved, letTasksAge } from './stored-tasks.ts';

async function open(service: Service, name: OrderPageName, home?: string) {
  const program = await launchProgram({ service, ...(home && { home }) });
  // On a restart the stored tasks are aged before the page opens and takes them up.
  if (home) await letTasksAge(program.page);
  const page = new OrderPage(program, name);
  await page.open();
  return { program, page };
}

/** So many requests leave at once: of seven white backgrounds three. */
const requestsByPage: Record<OrderPageName, number> = { hot_clone: 3, sku_image: 2, white: 3 };

test.concurrent.each(
  (Object.keys(requestsByPage) as OrderPageName[]).flatMap((name) =>
    Object.entries(crashPoints).map(([point, reach]) => ({ name, point, reach })),
  ),
)('$name: the program dies $point', async ({ name, reach }) => {
  const service = await startService();
  service.state.taskMs = 500;
  const { program, page } = await open(service, name);
  await page.fill();
  await reach({ service, program, start: page.order, savedCount: () => page.files().length }, requestsByPage[name]);
  await program.crash();
  service.faults.clear();
  // Taken once the program is dead, so it is the final number of its orders. It may be less than
  // the table's number if the crash came early.
  const charged = service.state.records.charges.length;

  const later = await open(service, name, program.home);
  await until(() => later.page.files().length >= charged);
  await until(() => areTasksSaved(later.program.page));
  // Waiting for at least `charged` files would let a picture saved twice pass; this exact
  // comparison does not.
  expect([service.state.records.charges.length, later.page.files().length]).toEqual([charged, charged]);
  await later.program.crash();
  await service.stop();
});
