import { readFile, rename, stat } from 'node:fs/promises';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { replaceJson } from './replace-json.ts';
import { takeTurns } from './take-turns.ts';

export interface JsonStore<Value> {
  /**
   * What the file holds; the empty value when it is missing or damaged. Fails when it exists but can't be read. Others
   * may be given the same value, so it is only looked at.
   */
  read(): Promise<Value>;
  /**
   * Changes follow one another, each on what the one before has left. The work changes the value and saves it when it
   * wants to. A file that can't be read is never replaced: the change fails before its work begins.
   */
  change<Result>(work: (value: Value, save: () => Promise<void>) => Promise<Result>): Promise<Result>;
}

/** One JSON file that is read and replaced as a whole. `accept` answers undefined for a value that isn't of this store. */
export function jsonStore<Value>(
  file: string,
  accept: (value: unknown) => Value | undefined,
  empty: () => Value,
): JsonStore<Value> {
  const inTurn = takeTurns();

  async function load(): Promise<{ value: Value; damaged: boolean }> {
    let text: string;
    try {
      text = await readFile(file, 'utf8');
    } catch (error) {
      if ((error as { code?: string }).code === 'ENOENT') return { value: empty(), damaged: false };
      throw error;
    }
    // Thousands of entries take their time to decode, to parse and to use. Other bridge calls are answered in between.
    await nextTurn();
    const value = accept(parsed(text));
    await nextTurn();
    return value === undefined ? { value: empty(), damaged: true } : { value, damaged: false };
  }

  let latest: { version: string; value: Value } | undefined;

  async function read(): Promise<Value> {
    // Taken first: when the file is replaced meanwhile, the next look reads it again.
    const version = await versionOf(file);
    if (!version || latest?.version !== version) latest = { version, value: (await load()).value };
    return latest.value;
  }

  return {
    read,
    change: (work) =>
      inTurn(async () => {
        const stored = await load();
        return work(stored.value, async () => {
          if (stored.damaged) await rename(file, `${file}.damaged-${Date.now()}`);
          stored.damaged = false;
          await replaceJson(file, stored.value);
        });
      }),
  };
}

/** Differs after each change, as the changed file is a new one that was moved into place. Empty without a file. */
const versionOf = (file: string): Promise<string> =>
  stat(file, { bigint: true }).then(
    ({ ino, size, mtimeNs }) => `${ino} ${size} ${mtimeNs}`,
    () => '',
  );

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
