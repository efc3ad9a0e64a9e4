import { copyFile, readdir, readFile, rm } from 'node:fs/promises';
import path from 'node:path';
import { type StoredTemplate, templateOperations } from '../../bridge/templates.ts';
import { fieldsOf, listOf } from '../bridge/read-arguments.ts';
import { onceReleased } from '../files/replace-file.ts';
import { replaceJson } from '../files/replace-json.ts';
import { takeTurns } from '../files/take-turns.ts';
import type { Host } from '../host.ts';

/**
 * Keeps the templates of each account in a file, for the day when the pages lose their own store. What a template holds
 * is the pages' business.
 */
export function registerTemplates({ platform, serve }: Pick<Host, 'platform' | 'serve'>): void {
  const userData = platform.folder('userData');
  const turns = new Map<string, ReturnType<typeof takeTurns>>();

  /** Reading may write too, when it restores the file. So all work on one file waits for its turn. */
  function inTurn(accountScope: unknown, work: (file: string) => Promise<void> | void): Promise<StoredTemplate[]> {
    const file = templateStorePath(userData, accountScope);
    let take = turns.get(file);
    if (!take) {
      take = takeTurns();
      turns.set(file, take);
      take(() => removeLeftovers(path.dirname(file))).catch(() => {});
    }
    return take(async () => {
      await work(file);
      return (await readTemplates(file)) as StoredTemplate[];
    });
  }

  serve(templateOperations.listTemplates, (_caller, scope) => inTurn(scope, () => {}));

  serve(templateOperations.saveTemplate, (_caller, template, scope) =>
    inTurn(scope, async (file) => {
      if (isRecord(template)) await writeTemplates(file, [template, ...(await readTemplates(file))]);
    }),
  );

  serve(templateOperations.replaceTemplates, (_caller, templates, scope) =>
    inTurn(scope, async (file) => {
      await readTemplates(file); // fails for a file that must not be replaced
      await writeTemplates(file, listOf(templates));
    }),
  );

  serve(templateOperations.deleteTemplate, (_caller, id, scope) =>
    inTurn(scope, async (file) => {
      const stored = await readTemplates(file);
      await writeTemplates(
        file,
        stored.filter((template) => !isNamed(template, id)),
      );
    }),
  );
}

const isRecord = (value: unknown) => typeof value === 'object' && value !== null && !Array.isArray(value);

function isNamed(template: unknown, id: unknown): boolean {
  const fields = fieldsOf(template);
  const names = [fields.id, fields.clientTemplateId ?? fields.client_template_id];
  return names.some((name) => (name ?? undefined) !== undefined && String(name) === String(id));
}

/** Refuses everything but the scope of an account: it becomes a part of the path. */
function templateStorePath(userData: string, accountScope: unknown): string {
  if (typeof accountScope !== 'string' || !/^actor-[1-9]\d{0,19}$/.test(accountScope)) {
    throw new Error('invalid_account_scope：请先登录正确账号');
  }
  return path.join(userData, 'accounts', accountScope, 'saved_templates_v2.json');
}

const templateBackupPath = (file: string) => `${file}.bak`;

/** The list in a file; nothing when it is missing or damaged. Fails when it is there and can't be read just now. */
async function readTemplateFile(file: string): Promise<unknown[] | undefined> {
  const text = await onceReleased(() => readFile(file, 'utf8')).catch((error) => {
    if (error.code === 'ENOENT') return '';
    throw error;
  });
  try {
    const value: unknown = JSON.parse(text);
    return Array.isArray(value) ? value : undefined;
  } catch {
    return undefined;
  }
}

/** A file that is missing or damaged is restored from its backup. */
async function readTemplates(file: string): Promise<unknown[]> {
  const stored = await readTemplateFile(file);
  if (stored) return stored;
  const kept = await readTemplateFile(templateBackupPath(file));
  if (kept) await writeTemplates(file, kept);
  return kept ?? [];
}

async function writeTemplates(file: string, templates: unknown[]): Promise<void> {
  await replaceJson(file, templates);
  // Without it the backup of the write before stays.
  await copyFile(file, templateBackupPath(file)).catch(() => {});
}

/** An ended run may have left half a file under a temporary name. */
async function removeLeftovers(folder: string): Promise<void> {
  const names = await readdir(folder);
  const leftovers = names.filter((name) => /^saved_templates_v2\..*\.tmp$/.test(name));
  await Promise.all(leftovers.map((name) => rm(path.join(folder, name), { force: true })));
}
