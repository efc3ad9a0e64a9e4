import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { templateOperations as operations } from '../../bridge/templates.ts';
import { createBridgeServer } from '../bridge/serve.ts';
import { TestDesktop, TestPage } from '../desktop.fixture.ts';
import { registerTemplates } from './template-file.ts';

vi.mock('node:fs/promises', async (importOriginal) => {
  const files = await importOriginal<typeof import('node:fs/promises')>();
  return { ...files, readFile: vi.fn(files.readFile) };
});

const scope = 'actor-7';
const template = (id: string, rest = {}) => ({ id, name: `模板${id}`, ...rest });
let desktop: TestDesktop;
let folder: string;
let file: string;

beforeEach(async () => {
  desktop = new TestDesktop();
  const { serve } = createBridgeServer(desktop, () => true);
  registerTemplates({ platform: desktop, serve });
  folder = path.join(desktop.folder('userData'), 'accounts', scope);
  file = path.join(folder, 'saved_templates_v2.json');
  await mkdir(folder, { recursive: true });
});
afterEach(() => rm(desktop.root, { recursive: true }));

const call: TestDesktop['call'] = (operation, args = []) => desktop.call(operation, args, new TestPage().request());
const list = () => call(operations.listTemplates, [scope]);
const save = (value: unknown) => call(operations.saveTemplate, [value, scope]);

test('writers at once lose nothing, and half a file of an earlier run is gone', async () => {
  await writeFile(path.join(folder, 'saved_templates_v2.11.22.tmp'), '[{"id":');
  const ids = Array.from({ length: 12 }, (_, place) => String(place));
  await Promise.all(ids.map((id) => save(template(id))));
  expect((await list()).map(({ id }) => id)).toEqual(ids.toReversed());
  expect(await readdir(folder)).toEqual(['saved_templates_v2.json', 'saved_templates_v2.json.bak']);
});

test.each([undefined, '', '  \n', '[{"id":"a"', '{}', 'null'])('%j gives way to the backup', async (damaged) => {
  const kept = [template('a'), template('b')];
  await call(operations.replaceTemplates, [kept, scope]);
  if (damaged === undefined) await rm(file);
  else await writeFile(file, damaged);
  expect(await list()).toEqual(kept);
  expect(JSON.parse(await readFile(file, 'utf8'))).toEqual(kept);
});

test('an empty list is a list, and what can not be read stays until the next write', async () => {
  await writeFile(`${file}.bak`, JSON.stringify([template('a')]));
  await writeFile(file, '[]');
  expect(await list()).toEqual([]);
  await rm(`${file}.bak`);
  await writeFile(file, '[{');
  expect(await list()).toEqual([]);
  expect(await readFile(file, 'utf8')).toBe('[{');
});

test('a file that can not be read just now is never replaced', async () => {
  await mkdir(file); // reading it fails, for whoever runs this test
  for (const calling of [list(), save(template('a')), call(operations.replaceTemplates, [[template('a')], scope])]) {
    await expect(calling).rejects.toThrow('EISDIR');
  }
  expect(await readdir(folder)).toEqual(['saved_templates_v2.json']);
});

test('a template is saved once a virus scanner lets go of the file', async () => {
  await save(template('a'));
  const held = Object.assign(new Error('EBUSY: resource busy or locked'), { code: 'EBUSY' });
  vi.mocked(readFile).mockRejectedValueOnce(held).mockRejectedValueOnce(held);
  expect(await save(template('b'))).toEqual([template('b'), template('a')]);
});

test('a template is deleted under either of its ids', async () => {
  const others = [template('c'), 'a', { name: 'without an id' }];
  const named = [template('a'), template('s1', { clientTemplateId: 'a' }), template('s2', { client_template_id: 'a' })];
  await call(operations.replaceTemplates, [[...named, ...others], scope]);
  expect(await save('no record')).toHaveLength(6);
  expect(await call(operations.deleteTemplate, ['a', scope])).toEqual(others);
});

test.each([undefined, '', 'actor-0', 'actor-07', `actor-${'1'.repeat(21)}`, 'actor-7/../actor-8', '../actor-7'])(
  'no file is touched for the account %j',
  async (wrong) => {
    const refusal = 'invalid_account_scope：请先登录正确账号';
    await expect(call(operations.replaceTemplates, [[template('a')], wrong])).rejects.toThrow(refusal);
    expect(await readdir(path.dirname(folder))).toEqual([scope]);
  },
);
