import type { ChildProcess } from 'node:child_process';
import type { AnswerMessage, DeskQuestion, DialogMessage } from '../../host/platform/chromium/parent-desk.ts';

type Answer = string | string[];

/** The person at the program's dialogs and menus. */
export class Seller {
  /** What the program has asked so far: dialogs, menus, and the links and paths that it had opened. */
  readonly asked: DeskQuestion[] = [];
  readonly #answers: Answer[] = [];

  /** The next answers, in order: a path, several paths, or the text of a button or menu item. Without one he cancels. */
  willAnswer(...answers: Answer[]): void {
    this.#answers.push(...answers);
  }

  sitDownAt(program: ChildProcess): void {
    program.on('message', (message: DialogMessage) => {
      if (!('dialog' in message)) return;
      const { dialog, ...question } = message;
      this.asked.push(question);
      program.send({ dialog, answer: this.#answer(question) } satisfies AnswerMessage);
    });
  }

  #answer({ kind, question }: DeskQuestion): unknown {
    if (kind === 'open') return '';
    const answer = this.#answers.shift();
    if (kind === 'pickOpen') return answer === undefined ? [] : [answer].flat();
    if (kind === 'pickSave') return answer ?? '';
    if (kind === 'ask') return answer === undefined ? question.cancel : placeOf(answer, question.buttons);
    return answer === undefined
      ? -1
      : placeOf(
          answer,
          question.map(({ label }) => label),
        );
  }
}

function placeOf(answer: Answer, labels: string[]): number {
  const place = labels.indexOf(String(answer));
  if (place < 0) throw new Error(`There is no "${answer}" among ${labels.join(', ')}`);
  return place;
}
