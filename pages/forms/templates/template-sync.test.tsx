/*
 * Runs whole template syncs against a service kept in an array, a host file kept in a variable and
 * the browser's own localStorage. Tests save and delete through the functions of the store and the
 * actions, let syncTemplatesFromCloud run, and compare what is left in each place. Some hold back
 * a reply, so that a deletion or a change of account falls into the middle of a run. The last ones
 * check merging, the reading of old records and the expiry of deletions without any sync.
 */
import { afterEach, beforeEach, expect, type Mock, test, vi } from 'vitest';
import { beginAccountScope } from '../../core/base/account-scope.ts';
import { readPendingTemplateDeletes } from './pending-deletes.ts';
import { deleteSavedTemplate } from './template-actions.ts';
import { normalizeTemplateRecord, type TemplateRecord } from './template-record.ts';
import type { TemplateClient } from './template-requests.ts';
import {
  haveTemplatesBeenRead,
  loadSavedTemplates,
  mergeTemplateCaches,
  writeSavedTemplates,
} from './template-store.ts';
import { syncTemplatesFromCloud } from './template-sync.ts';

type Fields = Record<string, unknown>;

/** The service of one account. What a test replaces fails, or answers when the test says so. */
function service(...templates: Fields[]) {
  // Only counts up, so a deleted template's id is not given out again.
  let created = 0;
  return {
    templates,
    listTemplates: vi.fn(async (): Promise<unknown> => ({ data: { templates: [...templates] }, server_time: '2030' })),
    createTemplate: vi.fn(async (body: object): Promise<unknown> => {
      // The id comes after the body, so the service's own one wins; the client's stays in
      // client_template_id.
      const template = { ...body, id: `made-${++created}`, revision: 0, updated_at: '2026-01-02T00:00:00Z' };
      templates.push(template);
      return { template };
    }),
    updateTemplate: vi.fn(async () => ({})),
    deleteTemplate: vi.fn(async (id: string | number) => {
      const place = templates.findIndex((template) => template.id === id);
      if (place >= 0) templates.splice(place, 1);
      return {};
    }),
  } satisfies TemplateClient & { templates: Fields[] };
}

/** The service does as it is asked, but its next answer comes only when the returned function is called. */
function holdReply(method: Mock<(...args: never[]) => Promise<unknown>>): () => void {
  // Taken before the one-time version below is set, which calls it.
  const answer = method.getMockImplementation();
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  method.mockImplementationOnce(async (...args) => {
    // The answer is worked out before the wait. A held list therefore shows the templates as they
    // were at the call, without anything deleted since.
    const reply = await answer?.(...args);
    await released;
    return reply;
  });
  return release;
}
/**
 * Polls, because a sync passes several waits before it reaches the service.
 */
const called = (method: Mock, times = 1) => expect.poll(() => method).toHaveBeenCalledTimes(times);

const template = (id: string, fields: Fields = {}): TemplateRecord => {
  // The fixed time makes copies equally old unless a test says otherwise, and then the local one
  // wins a merge.
  const defaults = { id, name: id, updatedAt: '2026-01-01T00:00:00Z', payload: { prompt_a: id } };
  return normalizeTemplateRecord({ ...defaults, ...fields }) as TemplateRecord;
};
const names = () => loadSavedTemplates().map(({ name }) => name);

/** What the host's file holds. */
let file: unknown[];
beforeEach(() => {
  localStorage.clear();
  beginAccountScope({ actor_user_id: 7 });
  file = [];
  vi.stubGlobal('pelorin', {
    listTemplates: async () => file,
    replaceTemplates: async (templates: unknown[]) => {
      file = templates;
    },
  });
});
afterEach(() => vi.unstubAllGlobals());

test('a template is created on the service once, and keeps its client id', async () => {
  const cloud = service();
  writeSavedTemplates([template('c1', { businessMode: 'crossBorder', group: 'detail' })]);
  await syncTemplatesFromCloud(cloud);
  // By now the stored copy has the id made-1 and a revision, so the second run finds nothing
  // unsent.
  await syncTemplatesFromCloud(cloud);
  expect(cloud.createTemplate).toHaveBeenCalledTimes(1);
  expect(loadSavedTemplates()).toMatchObject([
    { id: 'made-1', clientTemplateId: 'c1', revision: 0, businessMode: 'crossBorder', group: 'detail' },
  ]);
});

test('templates outlive the page store', async () => {
  writeSavedTemplates([template('c1')]);
  // The copy to the host is made in the background; clearing the store earlier could lose the only
  // one.
  await expect.poll(() => file).toHaveLength(1);
  localStorage.clear();
  await syncTemplatesFromCloud(service());
  expect(names()).toEqual(['c1']);
});

test('the file of the host is never replaced unread, also when the page store is lost', async () => {
  writeSavedTemplates([template('old')]);
  await expect.poll(() => file).toHaveLength(1);
  localStorage.clear();
  // The same account again, but a new sign-in, so the file counts as unread although it was read
  // before.
  beginAccountScope({ actor_user_id: 7 });
  const replaceTemplates = vi.fn();
  vi.stubGlobal('pelorin', { listTemplates: () => Promise.reject(new Error('EBUSY')), replaceTemplates });
  writeSavedTemplates([template('new')]);
  await syncTemplatesFromCloud(service());
  // Both the write and the sync tried to read the file first and failed, so neither may replace
  // it.
  expect(replaceTemplates).not.toHaveBeenCalled();

  vi.stubGlobal('pelorin', { listTemplates: async () => file, replaceTemplates });
  writeSavedTemplates([template('newer'), ...loadSavedTemplates()]);
  await called(replaceTemplates);
  // The write stores new and newer, then the file can be read at last and adds old before it is
  // replaced.
  expect(names().sort()).toEqual(['new', 'newer', 'old']);
});

test('what the seller saves and deletes while a sync waits is neither lost nor brought back', async () => {
  const cloud = service({ id: 's1', revision: 1, name: 's1' }, { id: 's2', revision: 1, name: 's2' });
  await syncTemplatesFromCloud(cloud);
  const sendList = holdReply(cloud.listTemplates);
  const sync = syncTemplatesFromCloud(cloud);
  // The second call, as the first sync made one already. Its list, with s1 still in it, is now
  // fixed.
  await called(cloud.listTemplates, 2);
  await deleteSavedTemplate(cloud, template('s1'));
  writeSavedTemplates([template('new'), ...loadSavedTemplates()]);
  // A second run may not forget the deletion before the first one has got its old list.
  const next = syncTemplatesFromCloud(cloud);
  // Time for the second run to overtake the first, if runs did not wait for each other.
  await new Promise((pause) => setTimeout(pause, 20));
  sendList();
  await Promise.all([sync, next]);
  expect(names().sort()).toEqual(['new', 's2']);
});

test('a deletion is sent until the service accepts it, also of a template that kept its client id', async () => {
  // Both ids are c1, so comparing them cannot tell whether the service knows this template.
  const cloud = service({ id: 'c1', client_template_id: 'c1', revision: 0, name: 'c1' });
  await syncTemplatesFromCloud(cloud);
  cloud.deleteTemplate.mockRejectedValueOnce(new Error('no connection'));
  await deleteSavedTemplate(cloud, template('c1'));
  expect(readPendingTemplateDeletes()).toHaveLength(1);
  await syncTemplatesFromCloud(cloud);
  // The refused deletion goes out again before the list is fetched, so c1 is gone from all three
  // places.
  expect([names(), cloud.templates, readPendingTemplateDeletes()]).toEqual([[], [], []]);
});

test('a template deleted while it is created does not come back', async () => {
  const cloud = service();
  const sendReply = holdReply(cloud.createTemplate);
  writeSavedTemplates([template('c1')]);
  const sync = syncTemplatesFromCloud(cloud);
  // The service has stored the template as made-1, but this computer still knows only c1.
  await called(cloud.createTemplate);
  await deleteSavedTemplate(cloud, template('c1'));
  sendReply();
  await sync;
  // The service is empty too: the deletion has to reach it under the id that came with the late
  // reply.
  expect([names(), cloud.templates]).toEqual([[], []]);
});

test('a deleted template does not come back from a service that has never named it, nor from the host', async () => {
  const cloud = service({ id: 's1', client_template_id: 'c1', revision: 1, name: 'c1' });
  writeSavedTemplates([template('c1'), template('c2')]);
  // Reading the host's file still works; replacing it fails from here on.
  vi.stubGlobal('pelorin', { ...window.pelorin, replaceTemplates: () => Promise.reject(new Error('disk full')) });
  // The local copy has no service id. The sync finds s1 in the list through the client id c1 and
  // can then send the deletion.
  await deleteSavedTemplate(cloud, template('c1'));
  await deleteSavedTemplate(cloud, template('c2'));
  await syncTemplatesFromCloud(cloud);
  expect([names(), cloud.templates]).toEqual([[], []]);
});

test('after a change of account a sync writes nothing', async () => {
  const cloud = service({ id: 's1', name: 's1' });
  const sendList = holdReply(cloud.listTemplates);
  const sync = syncTemplatesFromCloud(cloud);
  await called(cloud.listTemplates);
  beginAccountScope({ actor_user_id: 8 });
  sendList();
  expect(await sync).toEqual([]);
  // Account 8 is the current one when the list arrives, so a late write would land under its keys.
  expect(Object.keys(localStorage).filter((key) => key.endsWith('actor-8'))).toEqual([]);
});

// The reply, whether it counts as a list that was read, and the time stored from it. An empty list
// counts, even a bare array; a refusal or an error does not.
test.each<[reply: unknown, isRead: boolean, time: string | null]>([
  [{ templates: [], server_time: ' 2030 ' }, true, '2030'],
  [{ data: { items: [] } }, true, null],
  [[], true, null],
  [{ success: false, message: '系统繁忙' }, false, null],
  [new Error('no connection'), false, null],
])('after %j the templates have been read: %s', async (reply, isRead, time) => {
  const cloud = service();
  const answer = async () => {
    if (reply instanceof Error) throw reply;
    return reply;
  };
  cloud.listTemplates.mockImplementationOnce(answer);
  await syncTemplatesFromCloud(cloud);
  const storedTime = () => localStorage.getItem('plrn.saved.templates.last_sync_at.v1:account:actor-7');
  expect([haveTemplatesBeenRead(), storedTime()]).toEqual([isRead, time]);
  // Neither a failure nor a list without a time takes back what an earlier one has told.
  await syncTemplatesFromCloud(cloud);
  // The row's reply comes first and third, with the ordinary one between. After the second run the
  // templates count as read and 2030 is stored, and the third must leave both.
  cloud.listTemplates.mockImplementationOnce(answer);
  await syncTemplatesFromCloud(cloud);
  expect([haveTemplatesBeenRead(), storedTime()]).toEqual([true, time ?? '2030']);
});

test('two copies of a template make one', () => {
  const later = '2026-01-05T00:00:00Z';
  const local = template('c1', { name: '本机' });
  // Both copies share the client id c1, and only the other one has a service id and a revision.
  const merged = (other: Fields, own: Fields = {}) =>
    mergeTemplateCaches([{ ...local, ...own }], [template('s1', { clientTemplateId: 'c1', revision: 3, ...other })]);
  // Equally old, so the local name stays, but the service's id and revision 3 are carried over.
  expect(merged({ name: '云端' })).toMatchObject([{ name: '本机', id: 's1', revision: 3 }]);
  expect(merged({ name: '云端', updatedAt: later })).toMatchObject([{ name: '云端' }]);
  // The local copy still wins; only its empty payload is filled from the other.
  expect(merged({}, { payload: {} })).toMatchObject([{ name: '本机', payload: { prompt_a: 's1' } }]);
  // A copy marked as deleted is skipped and does not remove the local one.
  expect(merged({ deletedAt: later })).toEqual([local]);
});

test('records of any age are read, and what is none is dropped', () => {
  const stored = [
    {
      id: ' 5 ',
      name: ' 旧 ',
      workspace: '跨境主图',
      updated_at: '2025-01-01T00:00:00Z',
      payload: { ' a ': ' b ', c: 1, d: ' ' },
    },
    { id: 6, client_template_id: 'c6', name: '新', created_at: '2026-01-01T00:00:00Z', protected_template: true },
    { id: 'x' },
    { name: 'without an id' },
    'text',
  ];
  // Put straight into the store, because writeSavedTemplates would normalize the records first.
  localStorage.setItem('plrn.saved.templates.v2:account:actor-7', JSON.stringify(stored));
  // Newest first: 6 has no updated_at, so its created_at of 2026 puts it before 5 from 2025. The
  // number 6 becomes text, blanks around ids, names and values are cut, and 跨境主图 makes 5 a
  // cross-border template.
  expect(loadSavedTemplates()).toMatchObject([
    {
      id: '6',
      clientTemplateId: 'c6',
      businessMode: 'domestic',
      group: 'main',
      workspace: '四图生成',
      protectedTemplate: true,
    },
    { id: '5', clientTemplateId: '5', name: '旧', businessMode: 'crossBorder', payload: { a: 'b' }, assetScope: [] },
  ]);
  localStorage.setItem('plrn.saved.templates.v2:account:actor-7', '{}');
  expect(loadSavedTemplates()).toEqual([]);
  // Valid JSON that is no list reads as empty, and loading writes the tidied form back.
  expect(localStorage.getItem('plrn.saved.templates.v2:account:actor-7')).toBe('[]');
});

test('a deletion is forgotten after 30 days', () => {
  const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString();
  // One day on either side of the limit: the entry of 29 days still keeps its template out, the
  // one of 31 no longer does.
  const entries = [29, 31].map((days) => ({ id: `${days}`, deleted_at: daysAgo(days) }));
  localStorage.setItem('plrn.saved.templates.pending_deletes.v1:account:actor-7', JSON.stringify(entries));
  writeSavedTemplates([template('29'), template('31')]);
  expect(names()).toEqual(['31']);
});
