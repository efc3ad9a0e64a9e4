import { createStore } from 'zustand/vanilla';

/** A text that couldn't be sent, in the box of its conversation. */
interface ReturnedText {
  conversationId: string;
  /** The message that may have arrived all the same. */
  sent: string;
  /** What lies in the box of it: other messages that it held may have arrived since. */
  text: string;
}

/** A text on its way, with those in it that had come back before. */
interface TakenText extends ReturnedText {
  returned: readonly ReturnedText[];
}

export type PromptBox = ReturnType<typeof createPromptBox>;

/** What is typed for the agent. Each conversation has a text of its own. */
export function createPromptBox() {
  const store = createStore(() => ({ conversationId: '', text: '' }));
  /** Of the conversations that aren't shown. */
  const hidden = new Map<string, string>();
  let returned: ReturnedText[] = [];
  /** The last that was taken for sending. */
  let taken: TakenText | undefined;
  /** What is to happen once the word that is being composed stands in the box. */
  let waiting: (() => void)[] | undefined;

  /** For what the seller doesn't type himself: in the middle of a word it would leave its letters behind. */
  const betweenWords =
    <Input extends unknown[]>(change: (...input: Input) => void) =>
    (...input: Input): void => {
      if (waiting) waiting.push(() => change(...input));
      else change(...input);
    };

  /** Changes the text of a conversation, whether it is shown or not. */
  function change(id: string, changed: (text: string) => string): void {
    const { conversationId, text } = store.getState();
    if (id === conversationId) store.setState({ text: changed(text) });
    else hidden.set(id, changed(hidden.get(id) ?? ''));
  }

  /** Passes on what was typed for a conversation that did not exist yet. */
  function rename(from: string, to: string): void {
    if (from === to) return;
    const { conversationId, text } = store.getState();
    const textOf = (id: string) => (id === conversationId ? text : hidden.get(id)) ?? '';
    const both = [textOf(to), textOf(from)].filter(Boolean).join('\n');
    returned = returned.map((piece) => (piece.conversationId === from ? { ...piece, conversationId: to } : piece));
    hidden.delete(from);
    if ([from, to].includes(conversationId)) store.setState({ conversationId: to, text: both });
    else hidden.set(to, both);
  }

  return {
    store,
    rename: betweenWords(rename),

    /** An input method composes a word, until the function that comes back is called. */
    compose(): () => void {
      const changes = waiting ?? [];
      waiting = changes;
      return () => {
        if (waiting !== changes) return;
        waiting = undefined;
        for (const change of changes) change();
      };
    },

    /** What was typed before there was any conversation goes into the first. */
    open: betweenWords((conversationId: string) => {
      const box = store.getState();
      if (conversationId === box.conversationId) return;
      if (!box.conversationId) {
        rename('', conversationId);
        return;
      }
      hidden.set(box.conversationId, box.text);
      store.setState({ conversationId, text: hidden.get(conversationId) ?? '' });
    }),

    write: (text: string): void => store.setState({ text }),

    /** Below what is typed already. */
    add: (piece: string): void => store.setState(({ text }) => ({ text: text.trim() ? `${text}\n${piece}` : piece })),

    /** Empties the box for sending. */
    take(): TakenText {
      const { conversationId, text } = store.getState();
      const isInIt = (piece: ReturnedText) => piece.conversationId === conversationId;
      taken = { conversationId, sent: text.trim(), text, returned: returned.filter(isInIt) };
      returned = returned.filter((piece) => !isInIt(piece));
      store.setState({ text: '' });
      return taken;
    },

    /** Of the text on its way this alone leaves: the rest has arrived. */
    sendOnly(sent: string): void {
      if (taken) Object.assign(taken, { sent, text: sent });
    },

    /** The message didn't leave: its text stands before what was typed since. */
    giveBack: betweenWords(({ returned: earlier, ...piece }: TakenText) => {
      const conversationId = piece.conversationId || store.getState().conversationId;
      returned.push(...earlier, { ...piece, conversationId });
      change(conversationId, (text) => [piece.text, text].filter(Boolean).join('\n'));
    }),

    /**
     * The message has arrived after all. Left in the box, its text would be sent and paid for again, also where it came back
     * among other words; once the seller has changed it, it is a new message. What is on its way with other words doesn't
     * come back with them.
     */
    withdraw: betweenWords((conversationId: string, sent: string) => {
      const isInIt = (piece: ReturnedText) => piece.conversationId === conversationId;
      const isIt = (piece: ReturnedText) => isInIt(piece) && piece.sent === sent;
      if (taken && isInIt(taken) && !isIt(taken)) taken.text = without(taken.text, sent);
      const words = returned.find(isIt)?.text.trim() || sent;
      const leaveOut = (text: string) => without(text, words);
      if (!returned.some((piece) => isInIt(piece) && leaveOut(piece.text) !== piece.text)) return;
      returned = returned
        .filter((piece) => !isIt(piece))
        .map((piece) => (isInIt(piece) ? { ...piece, text: leaveOut(piece.text) } : piece));
      change(conversationId, leaveOut);
    }),
  };
}

/** Takes the piece out where it stands on lines of its own. Blanks around it are no change: they aren't sent. */
export function without(text: string, piece: string): string {
  const lines = text.split('\n');
  const sought = piece.split('\n');
  const at = lines.findIndex((_, start) => sought.every((line, index) => lines[start + index]?.trim() === line.trim()));
  return at < 0 ? text : lines.toSpliced(at, sought.length).join('\n');
}
