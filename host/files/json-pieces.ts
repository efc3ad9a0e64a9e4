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
    yield `${opening}\n  ${JSON.stringify(name)}: `;
    if (Array.isArray(value) && value.length > 0) yield* listPieces(value);
    else yield indented(value, '  ');
    opening = ',';
  }
  yield fields.length > 0 ? '\n}' : '{}';
}

async function* listPieces(list: readonly unknown[]): AsyncGenerator<string> {
  for (let from = 0; from < list.length; from += entriesOfPiece) {
    const entries = list.slice(from, from + entriesOfPiece).map((entry) => `\n    ${indented(entry, '    ')}`);
    yield (from > 0 ? ',' : '[') + entries.join(',');
    await nextTurn();
  }
  yield '\n  ]';
}

/** Within a text JSON writes a line break as \n, so each real one belongs to the layout. */
const indented = (value: unknown, indent: string) =>
  (JSON.stringify(value, null, 2) ?? 'null').replaceAll('\n', `\n${indent}`);
