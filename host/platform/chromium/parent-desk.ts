import type { Desk } from './desk.ts';

/** What a dialog says or offers, or what is to be opened. */
export type DeskQuestion = {
  [Kind in keyof Desk]: { kind: Kind; question: Parameters<Desk[Kind]>[0] };
}[keyof Desk];

/** A dialog as the parent process gets it; the answer comes back under the same number. */
export type DialogMessage = DeskQuestion & { dialog: number };

export interface AnswerMessage {
  dialog: number;
  answer: unknown;
}

/** Has the dialogs answered by the process that started this one, and ends with it. */
export function parentDesk(parent: NodeJS.Process): Desk {
  const waiting = new Map<number, (answer: unknown) => void>();
  let last = 0;
  parent.on('message', ({ dialog, answer }: AnswerMessage) => {
    waiting.get(dialog)?.(answer);
    waiting.delete(dialog);
  });
  parent.on('disconnect', () => process.exit());

  const ask =
    (kind: keyof Desk) =>
    (question: unknown): Promise<never> => {
      const dialog = ++last;
      parent.send?.({ dialog, kind, question });
      return new Promise((resolve) => waiting.set(dialog, resolve as (answer: unknown) => void));
    };
  return {
    pickOpen: ask('pickOpen'),
    pickSave: ask('pickSave'),
    ask: ask('ask'),
    choose: ask('choose'),
    open: ask('open'),
  };
}
