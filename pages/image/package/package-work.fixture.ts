import type { ApiClient } from '../../core/api/client/create-client.ts';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { imageService, taskReply } from '../../core/tasks/image-requests/image-service.fixture.ts';
import { createImageRecoveryLedger } from '../../core/tasks/image-requests/ledger.ts';
import { movedClock } from '../../core/tasks/moved-clock.fixture.ts';
import type { ResultsToSave } from '../../core/tasks/saving/save-results.ts';
import { savingHost } from '../../core/tasks/saving/saving-host.fixture.ts';
import { pageStore } from '../../core/tasks/store/memory-storage.fixture.ts';
import { createTaskStore } from '../../core/tasks/store/task-store.ts';
import { firstPackageOptions, type PackageOptions, type PackageOrder } from './package-options.ts';
import type { PackageManifest } from './package-report.ts';
import { byStep, type PackageStep } from './package-steps.ts';
import { createPackageWork } from './package-work.ts';

const session = { access_token: 't', actor_user_id: 7, actor_user_name: '演示店铺' };

/** The package page without a page, on a clock that moves while a package is being made, or when it is told to. */
export function packagePage() {
  const account = beginAccountScope(session);
  const storage = pageStore();
  const newer = imageService();
  const sent: Fields[] = [];
  const saved: ResultsToSave[] = [];
  const written: { outputDir: string; files: { relativePath: string; content: string }[] }[] = [];
  const uploaded: string[] = [];
  const { clock, pass, passWhile } = movedClock();

  // Object.assign adds to the very object of the image service, so one set of answers serves both
  // roads. Each answer is looked up when it is called, so a test can replace it even after open.
  const answers = Object.assign(newer.answers, {
    submitOlder: (body: Fields): unknown => ({ task_id: `old_${body.client_request_id}`, status: 'processing' }),
    queryOlder: (taskId: string): unknown => ({
      task_id: taskId,
      status: 'completed',
      charged_points: '2',
      result_urls: [`https://media.example/${taskId}.png`],
    }),
    /** How long a file takes, or why it fails. */
    upload: async (_name: string): Promise<void> => undefined,
    prepare: async (folder: string): Promise<string> => folder,
    report: async (): Promise<void> => undefined,
    /** The reason why an image can't be saved. */
    save: (_image: string, _index: number, _folder: string): string => '',
  });
  // The body is handed to onBody before it is noted as sent. If onBody fails, the list stays
  // without it; if the answer fails, the body has been noted already.
  const submit = async (body: Fields, onBody?: (body: Fields) => void) => {
    await onBody?.(body);
    sent.push(body);
    return answers.submitOlder(body);
  };
  // The three older routes share one function, so sent shows their bodies in a single order.
  const api = {
    ...newer.api,
    submitGeneration: submit,
    submitDetailGeneration: submit,
    submitWhiteBgGpt: submit,
    // Tasks of the newer road have a prefix that the image service doesn't expect: 'v2_abc' is
    // asked for as 'abc'. Any other route goes to the older answers.
    queryTask: async (taskId: string, route?: string) =>
      route === 'v2' ? answers.query(taskId.slice('v2_'.length)) : answers.queryOlder(taskId),
  };

  // Wrapped in a function, so that a save answer replaced later is still the one that is used.
  const host = savingHost((...image) => answers.save(...image));
  // Made once, outside open: a second open finds the tasks of the first. The ledger is made anew
  // each time, but over the same storage.
  const tasks = createTaskStore({ storage, now: clock.now, announce: () => undefined });
  /** The page as it is after a start of the program. */
  const open = () => {
    const work = createPackageWork({
      account,
      apiClient: api as unknown as ApiClient,
      businessMode: 'domestic',
      session: () => session,
      parts: {
        tasks,
        ledger: createImageRecoveryLedger(storage),
        clock,
        upload: (async (_client: unknown, files: readonly File[]) => {
          // One file after another, and a name is noted only once its answer has come. When one
          // fails, the files after it aren't tried and the names before it stay in the list.
          for (const { name } of files) {
            await answers.upload(name);
            uploaded.push(name);
          }
          return files.map(({ name }) => `https://up.example/${name}`);
        }) as never,
        host: {
          productPackagePrepareDirectory: async ({ parentDir, folderName }) => ({
            ok: true,
            outputDir: await answers.prepare(`${parentDir}\\${folderName}`),
          }),
          productPackageWriteFiles: async (request) => {
            // Waits first, so a report that fails isn't among the written ones.
            await answers.report();
            written.push(request);
            return { ok: true, written: request.files.map(({ relativePath }) => relativePath) };
          },
        },
        rememberFolder: () => undefined,
        save: (results: ResultsToSave) => {
          // Noted before the host answers, so pictures that can't be saved are in the list, too.
          saved.push(results);
          return host.save(results);
        },
        canSave: () => true,
        keepPreviews: () => undefined,
        announceQuotaChange: () => undefined,
      },
    });
    // Started before it is handed out, so tests get a page that is already at work.
    work.start();
    // The clock moves on until the submission settles; waits inside it would otherwise need a pass
    // from the test.
    return { ...work, submit: (order: PackageOrder) => passWhile(work.submit(order)) };
  };
  return {
    /** What saves pictures outside the page. */
    saver: { tasks, save: host.save, keepPreviews: () => undefined },
    storage,
    api,
    answers,
    /** Bodies of the older road, and ids of the newer one, in the order in which they left. */
    sent,
    sentIds: newer.sent,
    saved,
    uploaded,
    open,
    now: clock.now,
    pass,
    passWhile,
    tasks,
    /** The last report of each product, by its name. */
    reports: (): Record<string, PackageManifest> =>
      Object.fromEntries(
        written.map(({ files }) => {
          // Relies on package.json being the first file of a report and report.txt the second. A
          // later report of the same name replaces the earlier one, as the last entry wins in
          // Object.fromEntries.
          const manifest: PackageManifest = JSON.parse(files[0]?.content ?? '');
          return [manifest.product_name, manifest];
        }),
      ),
    // Unlike reports, this keeps every text in the order of writing, also several of one product.
    reportTexts: () => written.map(({ files }) => files[1]?.content ?? ''),
  };
}

export { taskReply };

/**
 * The enabled flags are left out because they are worked out from steps.
 */
type OrderChanges = Partial<Omit<PackageOptions, 'enabled'>> & { steps?: PackageStep[] };

/** A package of these products, with main pictures alone unless told otherwise. */
export function packageOrder(
  names: string[],
  { steps = ['main_images'], ...changes }: OrderChanges = {},
): PackageOrder {
  const enabled = byStep((step) => steps.includes(step));
  // enabled comes last, so steps alone decide what is on. Ids, file names and the modified date
  // are fixed: '杯子' as the first product is p1 with IMG_1.jpg. The fixed signature in the
  // signature tests depends on these values and on the output root.
  return {
    options: { ...firstPackageOptions, ...changes, enabled },
    products: names.map((name, index) => ({
      id: `p${index + 1}`,
      name,
      file: new File([name], `IMG_${index + 1}.jpg`, { type: 'image/jpeg', lastModified: 1 }),
    })),
    references: [],
    outputRoot: 'D:\\素材',
  };
}
