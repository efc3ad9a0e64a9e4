import type { CanvasNode } from '../document/canvas-records.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import { upstreamNodes } from '../document/document-state.ts';
import { isBeingMade } from '../document/local-nodes.ts';
import { isNodeBusy, nodeDocumentText, withoutTexts } from '../document/node-reading.ts';
import { changedElsewhere } from '../document/setbacks.ts';
import type { UnsavedText, UnsavedTexts } from '../document/unsaved-texts.ts';
import { hintMs, type Say } from './say.ts';

interface TypedPromptsParts {
  document: CanvasDocumentBase;
  /** By the ids of the cards. */
  records: UnsavedTexts;
  /** Something else shows in the fields. */
  onChange: () => void;
  say: Say;
}

const writtenElsewhere = '生成指令已在别处更新，你输入的内容未保存；重新打开画布可看到新的指令';
const runsNow = '卡片正在生成，新的生成指令请在完成后保存';
export const otherTexts = '这个视频还连着其他文字，会和脚本一起用于生成；不需要的请断开连线';

/**
 * The prompts of the cards, as typed for the next generation. This computer keeps one record for each, which is what its
 * field shows, until the card has the text. A script for which there could be no text card stands in the prompt of its film.
 * Only the record tells it from the seller's own words, so it stays until something else is written on the card.
 */
export function createTypedPrompts({ document, records, onChange, say }: TypedPromptsParts) {
  const { currentId } = document;

  /** Also one that undo hides: what was typed for it is saved all the same. */
  const nodeOf = (nodeId: string) => document.nodeOf(nodeId) ?? document.heldNode(currentId(nodeId));

  const onCard = (nodeId: string) => cardPrompt(nodeOf(nodeId));

  function keep(nodeId: string, record?: UnsavedText): void {
    records.keep(currentId(nodeId), record);
    onChange();
  }

  /** Undefined: the card's own shows. So it does when the card has had what was typed, and has something else by now. */
  function typed(nodeId: string): UnsavedText | undefined {
    const record = records.of(currentId(nodeId));
    return record && isSaved(record) && !isOneOf(record.began, onCard(nodeId)) ? undefined : record;
  }

  const nodePrompt = (nodeId: string): string => typed(nodeId)?.text ?? onCard(nodeId);

  const textsFor = (nodeId: string) =>
    upstreamNodes(document.state.getState(), currentId(nodeId)).map(nodeDocumentText);

  /** As the card gets it: a script that has a text card by now isn't said twice. */
  function asSent(nodeId: string, prompt: string): string {
    const { script } = typed(nodeId) ?? {};
    const isSaid = script && textsFor(nodeId).some((text) => text.includes(script));
    return (isSaid ? withoutScript(prompt, script) : prompt).trim();
  }

  function setNodePrompt(nodeId: string, text: string, newScript?: string): void {
    const record = typed(nodeId);
    const script = newScript ?? record?.script;
    const { began = [onCard(nodeId)], isOrdered } = record ?? {};
    const ofScript = script && text.includes(script) && { script, isOrdered: isOrdered && !newScript };
    keep(nodeId, { text, began, ...ofScript });
  }

  /** Before it leaves: the program may end at any moment. */
  function noteSending(nodeId: string, text: string, isOrder = false): void {
    const record = typed(nodeId);
    if (!record) return;
    const began = [...new Set([...record.began, text])];
    keep(nodeId, { ...record, began, ...(isOrder && record.script && { isOrdered: true }) });
  }

  /** The record goes once the card has its text. Typing may have gone on since that was sent. */
  function settle(nodeId: string): void {
    const id = currentId(nodeId);
    // Redo shows a hidden card as it was.
    if (!document.isWanted() || document.isOutdated() || !document.isHeld(id) || !document.nodeOf(id)) return;
    // The run that is being prepared puts something else there.
    if (document.state.getState().submittingNodeIds.has(id)) return;
    const record = typed(nodeId);
    const now = onCard(nodeId);
    if (record && now !== asSent(nodeId, record.text)) return;
    // Behind a blank he may be about to write on.
    const isNeeded = record?.script || (record && record.text !== now);
    keep(nodeId, isNeeded ? { ...record, began: [now] } : undefined);
  }

  /** Runs are made from the settings of a card: those of one that runs stay as they are. */
  function isBeingRun({ id, status, active_run }: CanvasNode): boolean {
    const { submittingNodeIds, recoveryNodeIds } = document.state.getState();
    // What is still being prepared when the canvas is left is never sent.
    const isPrepared = document.isOpen() && submittingNodeIds.has(id);
    return isPrepared || recoveryNodeIds.has(id) || isNodeBusy({ status, active_run });
  }

  /** Says why the card can't have what stands in the field. */
  function canBeSaved(nodeId: string): boolean {
    const [node, record] = [nodeOf(nodeId), typed(nodeId)];
    // Undo of a card that is gone for good has said so.
    if (!node || !record || !document.isHeld(node.id)) return false;
    const now = onCard(nodeId);
    if (now === asSent(nodeId, record.text)) return false;
    const [isRunning, isKnown] = [isBeingRun(node), isOneOf(record.began, now)];
    if (isRunning) say(runsNow, hintMs);
    else if (!isKnown) say(writtenElsewhere);
    return !isRunning && isKnown;
  }

  /** For use inside a turn. What stands in the field by now is sent. */
  const send = (nodeId: string) =>
    document.changeInTurn(
      '生成指令未能保存',
      (mark) => {
        const { id = '', editor_state } = nodeOf(nodeId) ?? {};
        const message = asSent(nodeId, nodePrompt(nodeId));
        noteSending(nodeId, message);
        const settings = { ...editor_state, message };
        return document.apiClient.patchCanvasNode(document.canvasId, id, { editor_state: settings, ...mark });
      },
      document.takeNode,
      () => canBeSaved(nodeId),
    );

  const savePrompt = (nodeId: string) =>
    document.turn(async () => {
      await document.tryTwice(async () => {
        await send(nodeId);
        return onCard(nodeId) === asSent(nodeId, nodePrompt(nodeId));
      });
      settle(nodeId);
    });

  /** What was typed for a card that has something else by now gives way to that when the canvas is opened. */
  function readAgain(isOpening: boolean): void {
    for (const [id, record] of records.all()) {
      if (!nodeOf(id)) {
        if (!isBeingMade(id)) keep(id);
        continue;
      }
      if (isOpening && !isOneOf(record.began, onCard(id))) keep(id);
      settle(id);
    }
    const isSaidWithOthers = ([id, { script = '', isOrdered }]: readonly [string, UnsavedText]) =>
      script && !isOrdered && textsFor(id).some((text) => text.trim() !== '' && !text.includes(script));
    if (isOpening && records.all().some(isSaidWithOthers)) say(otherTexts);
  }

  document.state.subscribe(({ record }, before) => {
    if (record && record !== before.record) readAgain(!before.record);
  });

  return {
    nodePrompt,
    setNodePrompt: (nodeId: string, text: string): void => setNodePrompt(nodeId, text),
    settle,

    /** What a run puts on its card, now that its turn has come. `pressed`: the card as it was at the press. */
    promptToOrder(pressed: CanvasNode, prompt: string): string {
      // Nobody has typed the one that showed, and by now the card has a newer one.
      const shown = prompt.trim();
      const isOld = shown === cardPrompt(pressed) && shown !== onCard(pressed.id) && !typed(pressed.id);
      if (isOld) throw new Error(changedElsewhere);
      const ordered = asSent(pressed.id, prompt);
      const now = onCard(pressed.id);
      // The other market has saved newer words since the press. They stay in the field.
      const isNewer = now !== cardPrompt(pressed) && now !== ordered && !typed(pressed.id);
      if (isNewer) keep(pressed.id, { text: now, began: [now] });
      noteSending(pressed.id, ordered, true);
      return ordered;
    },

    savePrompts: async (): Promise<void> => void (await Promise.all(records.all().map(([id]) => savePrompt(id)))),

    /** The copy of a card shows what stands in the field, whatever the service copies. */
    copyPrompt(nodeId: string, copyId: string): void {
      keep(copyId, { ...typed(nodeId), text: nodePrompt(nodeId), began: [onCard(copyId)] });
    },

    /** The service has made the card. What it holds is from here, whatever was typed for it meanwhile. */
    named(localId: string, id: string): void {
      const record = records.of(localId);
      if (!record) return;
      records.keep(localId);
      keep(id, { ...record, began: [onCard(id)] });
      settle(id);
    },

    /**
     * Puts a script into the prompt of its film, in place of the one before; '' for none. Earlier versions have left no
     * record of that one, only its text among those that wait for the next text card.
     */
    setScript(filmId: string, script: string, waiting: readonly string[] = []): void {
      const prompt = nodePrompt(filmId);
      const record = typed(filmId);
      const own = record ? withoutScript(prompt, record.script) : withoutTexts(prompt, waiting);
      const text = [own.trim(), script].filter(Boolean).join('\n');
      if (text !== prompt.trim()) setNodePrompt(filmId, text, script);
    },
  };
}

export type TypedPrompts = ReturnType<typeof createTypedPrompts>;

/** What stands on the card itself. Runs leave it there without the blanks around it, so these never count. */
const cardPrompt = (node: CanvasNode | undefined): string =>
  ([node?.editor_state?.message, node?.current_payload?.prompt].find((text) => typeof text === 'string') ?? '').trim();

const isOneOf = (texts: readonly string[], text: string) => texts.some((one) => one.trim() === text.trim());

/** The seller may have written on right behind the script. */
function withoutScript(prompt: string, script = ''): string {
  const start = prompt.lastIndexOf(script);
  if (!script || start < 0) return prompt;
  const parts = [prompt.slice(0, start), prompt.slice(start + script.length)];
  return parts
    .map((part) => part.trim())
    .filter(Boolean)
    .join('\n');
}

/** Nothing was typed since the card had it. */
const isSaved = ({ text, began, script }: UnsavedText) =>
  began.length === 1 && isOneOf([text, withoutScript(text, script)], began[0] ?? '');
