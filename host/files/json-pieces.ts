import { setImmediate as nextTurn } from 'node:timers/promises';

const entriesOfPiece = 500;

/**
 * The text of a record whose lists may be long, as `JSON.stringify(record, null, 2)` writes it. Other work gets its turn
 * between two pieces, so nobody may change the record meanwhile.
 */
export async function* jsonPieces(record: object): AsyncGenerator<string> {
  const fields = Object.entries(record).filter(([, value]) => value !== undefined);
  let opening = '{';
  for (const [name, value] of fields) {
    yield opening;
    if (Array.isArray(value) && value.length > entriesOfPiece) yield* listPieces(name, value);
    else yield fieldText(name, value);
    opening = ',';
  }
  yield fields.length > 0 ? '\n}' : '{}';
}

async function* listPieces(name: string, list: readonly unknown[]): AsyncGenerator<string> {
  const head = `\n  ${JSON.stringify(name)}: [`;
  const end = '\n  ]';
  for (let from = 0; from < list.length; from += entriesOfPiece) {
    const text = fieldText(name, list.slice(from, from + entriesOfPiece));
    yield (from === 0 ? head : ',') + text.slice(head.length, -end.length);
    await nextTurn();
  }
  yield end;
}

/** One field in the layout that it has in its record. */
const fieldText = (name: string, value: unknown) => JSON.stringify({ [name]: value }, null, 2).slice(1, -2);
