import { createStore } from 'zustand/vanilla';

/** A text that couldn't be sent, as it lies in the box of its conversation. */
interface ReturnedText {
  conversationId: string;
  text: string;
}

export type PromptBox = ReturnType<typeof createPromptBox>;

/** What is typed for the agent. It belongs to the conversation that is shown. */
export function createPromptBox() {
  const store = createStore(() => ({ conversationId: '', text: '' }));
  let returned: ReturnedText[] = [];
  const returnedTo = (id: string) => returned.filter(({ conversationId }) => conversationId === id);

  return {
    store,

    /**
     * The box of another conversation is empty, but for texts that came back meanwhile. What was typed before there was
     * any conversation goes into the first.
     */
    open(conversationId: string): void {
      const box = store.getState();
      if (conversationId === box.conversationId) return;
      if (!box.conversationId) {
        returned = returned.map((piece) => ({ ...piece, conversationId: piece.conversationId || conversationId }));
        store.setState({ conversationId });
        return;
      }
      const texts = returnedTo(conversationId).map(({ text }) => text);
      store.setState({ conversationId, text: texts.join('\n') });
    },

    write(text: string): void {
      const { conversationId } = store.getState();
      store.setState({ text });
      returned = returned.filter((piece) => piece.conversationId !== conversationId || holds(text, piece.text));
    },

    /** Empties the box for sending. */
    take(): ReturnedText {
      const taken = store.getState();
      store.setState({ text: '' });
      returned = returned.filter(({ conversationId }) => conversationId !== taken.conversationId);
      return taken;
    },

    /** The message didn't leave: its text stands before what was typed since. */
    giveBack(piece: ReturnedText): void {
      const { conversationId, text } = store.getState();
      const belongsTo = piece.conversationId || conversationId;
      returned.push({ ...piece, conversationId: belongsTo });
      if (belongsTo === conversationId) store.setState({ text: text ? `${piece.text}\n${text}` : piece.text });
    },

    /**
     * The message has arrived after all. Left in the box, its text would be sent and paid for again; once the seller has
     * changed it, it is a new message.
     */
    withdraw(conversationId: string, text: string): void {
      const piece = returnedTo(conversationId).find((one) => one.text.trim() === text);
      if (!piece) return;
      returned = returned.filter((one) => one !== piece);
      const box = store.getState();
      if (box.conversationId === conversationId) store.setState({ text: without(box.text, piece.text) });
    },
  };
}

/** Where the piece stands in the text on lines of its own; -1 where it doesn't. */
const placeOf = (text: string, piece: string) => `\n${text}\n`.indexOf(`\n${piece}\n`);
const holds = (text: string, piece: string) => placeOf(text, piece) >= 0;

function without(text: string, piece: string): string {
  const at = placeOf(text, piece);
  if (at < 0) return text;
  return [text.slice(0, Math.max(0, at - 1)), text.slice(at + piece.length + 1)].filter(Boolean).join('\n');
}
