import type { CanvasNode } from '../document/canvas-records.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import { nodeDocumentText, withoutTexts } from '../document/node-reading.ts';
import type { UnsavedTexts } from '../document/unsaved-texts.ts';
import type { CanvasWorkspace } from './workspace.ts';

const textMissing = '脚本未能保存为文本节点，已放入这个视频的生成指令';
const textKept = '脚本未能保存为文本节点，会出现在下一个新建的文本节点里';

/** The script that a film got last. */
interface NewestScript {
  /** The text card that it was to come with. */
  cardId: string;
  /** What of it stands in the film's prompt. */
  inPrompt: string;
}

/** A script was paid for, and the program may end at any moment, or the canvas be left: it is kept until its card has it. */
export function createScriptKeeping(
  document: CanvasDocumentBase,
  unsavedTexts: UnsavedTexts,
  { nodePrompt, setNodePrompt }: Pick<CanvasWorkspace, 'nodePrompt' | 'setNodePrompt'>,
) {
  /** By the keys of the films. */
  const newest = new Map<string, NewestScript>();

  return {
    /** As its card shows. An earlier one leaves the prompt of the film; what the seller has written there himself stays. */
    begin({ id }: CanvasNode, text: string, film?: CanvasNode): void {
      const kept = unsavedTexts.all().map(([, other]) => other.text);
      unsavedTexts.keep(id, { text, began: [''] });
      if (!film) return;
      const key = document.keyOf(film.id);
      const { inPrompt = '' } = newest.get(key) ?? {};
      const prompt = nodePrompt(film.id);
      // After the canvas was left, only what is kept tells an earlier script from the seller's own words.
      const own = withoutTexts(prompt.replace(inPrompt, ''), kept);
      if (own !== prompt.trim()) setNodePrompt(film.id, own);
      newest.set(key, { cardId: id, inPrompt: '' });
    },

    /** Once the service has been asked for the card. Says where the script is when it isn't there. */
    end({ id }: CanvasNode, text: string, filmId: string | undefined, hasFailed: boolean): string {
      const nodeId = document.currentId(id);
      const card = document.heldNode(nodeId);
      const kept = unsavedTexts.of(nodeId);
      // What the seller has written on stays, too.
      if (card && nodeDocumentText(card) === text && kept?.text === text) unsavedTexts.keep(nodeId);
      const key = filmId && document.keyOf(filmId);
      if (key && hasFailed && newest.get(key)?.cardId === id) {
        setNodePrompt(filmId, [nodePrompt(filmId).trim(), text].filter(Boolean).join('\n'), text);
        newest.set(key, { cardId: id, inPrompt: text });
        return textMissing;
      }
      // Another text card may have taken it over meanwhile.
      return !card && kept ? textKept : '';
    },
  };
}
