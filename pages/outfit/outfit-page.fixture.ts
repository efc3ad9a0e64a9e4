/*
 * Gives the tests of this folder a service, storage, a clock and a saving host that live in
 * memory. One api object carries both roads: its newer functions come from the image service, the
 * older ones are added here, and a test steers either by replacing entries of `answers`. Bodies,
 * savings, uploads and library assets are collected as they pass, for later checks. Each call of
 * setup() makes a new ledger and journal on the same storage, so a second call finds what the
 * first one stored, as after a restart.
 */
import type { ApiClient } from '../core/api/client/create-client.ts';
import { legacySubmission } from '../core/api/legacy-generation/dispatch.ts';
import { beginAccountScope } from '../core/base/account-scope.ts';
import type { Fields } from '../core/base/read-first.ts';
import { refuseUnless } from '../core/contracts/refuse-unless.ts';
import { imageService } from '../core/tasks/image-requests/image-service.fixture.ts';
import { createImageRecoveryLedger } from '../core/tasks/image-requests/ledger.ts';
import { movedClock } from '../core/tasks/moved-clock.fixture.ts';
import { chooseOutputDir } from '../core/tasks/saving/move-to-folder.ts';
import type { ResultsToSave } from '../core/tasks/saving/save-results.ts';
import { savingHost } from '../core/tasks/saving/saving-host.fixture.ts';
import { pageStore } from '../core/tasks/store/memory-storage.fixture.ts';
import { createTaskStore } from '../core/tasks/store/task-store.ts';
import type { LibraryAsset } from '../forms/assets/library-asset.ts';
import { createOutfitJournal } from './older-road/journal.ts';
import type { TwoRoadParts, TwoRoadSetup } from './workspace/two-road-view.ts';

const session = { access_token: 't', actor_user_id: 7, actor_user_name: '演示店铺' };

export const taskIdOf = (requestId: string) => `old_${requestId}`;
/**
 * Undoes taskIdOf by length alone, without checking the prefix: "old_r1" gives "r1".
 */
const requestOf = (taskId: string) => taskId.slice('old_'.length);

/**
 * The name is also the id, so two assets of one name take the same place in `library`.
 */
export const assetOf = (name: string): LibraryAsset =>
  ({ id: name, name, originalFileName: `${name}.png`, kind: 'image', thumbnailUrl: '' }) as LibraryAsset;

/** The older road's answer to a look-up. */
export const unknownRequest = { kind: 'unresolved', source: 'lookup', reason: 'not_found', retryAfterSeconds: 3 };

/** What the pages of this folder stand on, without a screen: a service, a host, and a clock that the test moves. */
export function outfitComputer() {
  // Replaced by signInAgain. The functions below read it when they are called, so setup() has to
  // be called again to get the new account.
  let account = beginAccountScope(session);
  const storage = pageStore();
  const newer = imageService();
  const sent: Fields[] = [];
  const saved: ResultsToSave[] = [];
  const uploaded: string[] = [];
  const library = new Map<string, LibraryAsset>();
  const reply = (requestId: string, status: string, more: object = {}) => ({
    task_id: taskIdOf(requestId),
    client_request_id: requestId,
    query_path: `/client/generation/tasks/${taskIdOf(requestId)}`,
    status,
    ...more,
  });
  // Object.assign writes into the service's own object and returns that object, so both roads and
  // the test share one set of answers.
  const answers = Object.assign(newer.answers, {
    submitOlder: (requestId: string): unknown => reply(requestId, 'processing', { charged_points: 1 }),
    queryOlder: (requestId: string): unknown =>
      reply(requestId, 'completed', { result_urls: [`https://media.example/${requestId}.png`] }),
    // A request is found once its body is in `sent`. As submitGeneration fills that before it asks
    // for the answer, a submission whose answer throws can still be looked up as accepted.
    lookUpOlder: (requestId: string): unknown =>
      sent.some((body) => body.client_request_id === requestId)
        ? { kind: 'accepted', source: 'lookup', taskId: taskIdOf(requestId) }
        : unknownRequest,
    /** The reason why a picture can't be saved. */
    save: (_folder: string): string => '',
    /** How long that takes. */
    saving: async (_folder: string): Promise<void> => undefined,
    upload: async (_name: string): Promise<void> => undefined,
    listAssets: async () => ({ items: [...library.values()], root: '/library' }),
  });
  const api = {
    ...newer.api,
    submitGeneration: async (request: Fields, onBody?: (body: Fields) => void) => {
      // Through JSON the body loses fields that are undefined, and later changes to the request no
      // longer reach what `sent` holds.
      const body = JSON.parse(JSON.stringify(legacySubmission(request).body));
      // Awaited before the body counts as sent: if onBody throws, `sent` stays as it was and a
      // look-up answers not_found.
      await onBody?.(body);
      sent.push(body);
      return answers.submitOlder(String(body.client_request_id));
    },
    // The route decides which prefix is cut off: "v2_r1" on route v2 asks the newer service for
    // "r1".
    queryTask: async (taskId: string, route?: string) =>
      route === 'v2' ? answers.query(taskId.slice('v2_'.length)) : answers.queryOlder(requestOf(taskId)),
    lookupOriginalGenerationRequest: async (requestId: string) => answers.lookUpOlder(requestId),
  };

  const { clock, pass, passWhile } = movedClock();
  const host = savingHost((_image, _place, folder) => answers.save(folder));
  const tasks = createTaskStore({ storage, now: clock.now, announce: () => undefined });
  const page = {
    session,
    outputDir: 'D:\\out',
    // Inside the method the bare name means the imported function, not the method itself, so this
    // doesn't call itself.
    chooseOutputDir(folder: string): void {
      page.outputDir = folder;
      const seller = { apiClient: setup().apiClient, businessMode: 'domestic' } as const;
      for (const id of ['outfit_batch', 'pose_generation']) chooseOutputDir(id, folder, seller);
    },
  };

  /** As after a start of the program. */
  function setup(): TwoRoadSetup {
    const parts: TwoRoadParts = {
      tasks,
      storage,
      clock,
      ledger: createImageRecoveryLedger(storage),
      journal: createOutfitJournal(storage),
      // Noted before the wait, so a test that holds back answers.saving can already see what was
      // handed over.
      save: async (results) => {
        saved.push(results);
        await answers.saving(results.outputDir);
        return host.save(results);
      },
      canSave: () => true,
      keepPreviews: () => undefined,
      announceQuotaChange: () => undefined,
      report: () => undefined,
      upload: (async (_client: unknown, [file]: readonly File[], _role: string, options?: object) => {
        // Awaited before the name is noted: an upload that throws leaves nothing in `uploaded`.
        await answers.upload(file?.name ?? '');
        uploaded.push(file?.name ?? '');
        const url = `https://up.example/${file?.name}`;
        // With options the caller gets objects that carry an asset id, without them plain
        // addresses. Just the first file is answered.
        return options ? [{ url, assetId: `asset_${file?.name}` }] : [url];
      }) as never,
      listAssets: () => answers.listAssets(),
      importAssets: async ({ files = [] } = {}) => {
        // Photos of the same name are told apart by what follows the x that all of them hold.
        const items = files.map(({ name, bytes }) =>
          assetOf(name.replace(/\.\w+$/, '') + new TextDecoder().decode(bytes).slice(1)),
        );
        // Two files "a.png" holding "x1" and "x2" become "a1" and "a2". With equal bytes the later
        // one replaces the earlier in the map, though `items` lists both.
        for (const item of items) library.set(item.id, item);
        return { ok: true, canceled: false, items, errors: [], root: '/library' };
      },
      readAsset: async ({ id, originalFileName }) => {
        refuseUnless(library.has(id), '资产不存在');
        return new File(['x'], originalFileName, { type: 'image/png' });
      },
    };
    const client = api as unknown as ApiClient;
    // The account is fixed at this call, while state() hands over the live page. After signInAgain
    // an earlier setup therefore keeps its old account beside the new session.
    return { account, apiClient: client, businessMode: 'domestic', state: () => page, parts };
  }

  return {
    storage,
    answers,
    page,
    /** Bodies of the older road, and ids of the newer one, as they left. */
    sent,
    sentIds: newer.sent,
    saved,
    uploaded,
    library,
    pass,
    passWhile,
    setup,
    reply,
    tasks,
    journal: () => createOutfitJournal(storage).readOutfitLegacyPending('domestic', account),
    signInAgain(as = session): void {
      page.session = as;
      account = beginAccountScope(as);
    },
  };
}
