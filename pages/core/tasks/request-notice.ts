import { isToldHereAlone, type Notice, type NoticeSubject } from './notice.ts';

interface RequestNoticeParts {
  /** In the notice of the page, where that is handed in. */
  voice: Notice['requests'];
  /** Goes up with every change of the form. */
  draftRevision: () => number;
  isWanted: () => boolean;
  /** Writes down what the list of tasks is still to say: the page says it no earlier. */
  deliver: () => void;
}

/** What the paid requests of a page say beside its main button. */
export function createRequestNotice({ voice, draftRevision, isWanted, deliver }: RequestNoticeParts) {
  /** By request: what takes back the news of its trouble. */
  const troubles = new Map<string, () => void>();
  /** Of what has left, the same is told again and again. By request and sentence: its place when it was news. */
  const places = new Map<string, number>();

  /** What was refused for the form as it was may be right by now. */
  const followDraft = () => voice.follow({ revision: draftRevision() });

  /** Gives what takes the sentence back. */
  function tell(message: string, hasFailed = false, about: NoticeSubject = {}): () => void {
    deliver();
    if (!isWanted()) return () => {};
    if (!message) voice.press();
    // What was refused for an earlier form keeps back no news.
    followDraft();
    const sentence = about.tasks && about.fields !== 'all' ? `${about.tasks}:${message}` : '';
    const place = places.get(sentence);
    const takeBack = voice.tell(message, hasFailed, { ...about, place });
    if (sentence && !place) places.set(sentence, voice.said.getState().place);
    followDraft();
    return takeBack;
  }

  return {
    said: voice.said,
    followDraft,
    tell,
    /** The seller asks about what has left. The answer is news, though it may say the same as before. */
    expectAnswer(): void {
      places.clear();
      if (isToldHereAlone(voice.said.getState())) voice.press();
    },
    /** A request can't go on at the moment, or nobody knows whether it arrived. */
    tellTrouble(id: string, message: string, hasFailed = false, fields: NoticeSubject['fields'] = []): void {
      troubles.set(id, tell(message, hasFailed, { tasks: [id], fields }));
    },
    troubleIsOver(id: string): void {
      troubles.get(id)?.();
      troubles.delete(id);
    },
  };
}
