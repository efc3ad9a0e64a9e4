import { readFile, rename, stat } from 'node:fs/promises';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { jsonPieces } from './json-pieces.ts';
import { onceReleased } from './replace-file.ts';
import { replaceJson, replaceText } from './replace-json.ts';
import { takeTurns } from './take-turns.ts';

export interface JsonStore<Value> {
  /**
   * What the file holds; the empty value when it is missing, damaged or too long to be read. Fails when it can't be read just
   * now. Others may be given the same value, so it is only looked at.
   */
  read(): Promise<Value>;
  /**
   * Changes follow one another, each on what the one before has left. The work changes the value and saves it when it
   * wants to. A file that can't be read is never replaced: the change fails before its work begins.
   */
  change<Result>(work: (value: Value, save: () => Promise<void>) => Promise<Result>): Promise<Result>;
  /**
   * The same for a large record, which is kept for as long as nobody else changes its file. So the work leaves the value
   * as it is and saves another one in its place. `check` is asked once the new file is written: when it throws, the old
   * one stays.
   */
  replace<Result>(
    work: (value: Value, save: (next: Value & object, check?: () => void) => Promise<void>) => Promise<Result>,
  ): Promise<Result>;
}

/** One JSON file that is read and replaced as a whole. `accept` answers undefined for a value that isn't of this store. */
export function jsonStore<Value>(
  file: string,
  accept: (value: unknown) => Value | undefined,
  empty: () => Value,
): JsonStore<Value> {
  const inTurn = takeTurns();

  interface Stored {
    value: Value;
    damaged: boolean;
  }

  async function load(): Promise<Stored> {
    let text: string;
    try {
      text = await onceReleased(() => readFile(file, 'utf8'));
    } catch (error) {
      const failure = error as { code?: string; message?: string };
      const isMissing = failure.code === 'ENOENT';
      if (isMissing || isTooLong(failure)) return { value: empty(), damaged: !isMissing };
      throw error;
    }
    // Thousands of entries take their time to decode, to parse and to use. Other bridge calls are answered in between.
    await nextTurn();
    const value = accept(parsed(text));
    await nextTurn();
    return value === undefined ? { value: empty(), damaged: true } : { value, damaged: false };
  }

  let latest: { version: string; stored: Promise<Stored> } | undefined;

  /** Those who ask while the file is being read wait for the same reading. */
  async function current(): Promise<Stored> {
    // Taken first: when the file is replaced meanwhile, the next look reads it again.
    const version = await versionOf(file);
    if (!version || latest?.version !== version) {
      const stored = load();
      latest = { version, stored };
      stored.catch(() => {
        if (latest?.stored === stored) latest = undefined;
      });
    }
    return latest.stored;
  }

  async function setAsideDamaged(stored: Stored): Promise<void> {
    if (stored.damaged) await onceReleased(() => rename(file, `${file}.damaged-${Date.now()}`));
    stored.damaged = false;
  }

  return {
    read: async () => (await current()).value,
    change: (work) =>
      inTurn(async () => {
        const stored = await load();
        return work(stored.value, async () => {
          await setAsideDamaged(stored);
          await replaceJson(file, stored.value);
        });
      }),
    replace: (work) =>
      inTurn(async () => {
        const stored = await current();
        return work(stored.value, async (next, check) => {
          await setAsideDamaged(stored);
          await replaceText(file, jsonPieces(next), check);
          latest = { version: await versionOf(file), stored: Promise.resolve({ value: next, damaged: false }) };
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

/** No text holds so much, whatever memory there is. */
const isTooLong = ({ code = '', message = '' }: { code?: string; message?: string }) =>
  ['ERR_STRING_TOO_LONG', 'ERR_FS_FILE_TOO_LARGE'].includes(code) || message === 'Invalid string length';

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch (error) {
    if (error instanceof SyntaxError) return undefined;
    throw error;
  }
}
