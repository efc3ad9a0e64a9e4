import type { StoreApi } from 'zustand/vanilla';
import type { CanvasNode } from '../document/canvas-records.ts';
import type { CanvasDocumentBase } from '../document/document.ts';
import { upstreamNodes } from '../document/document-state.ts';
import { isNodeBusy, nodeDocumentText, withoutTexts } from '../document/node-reading.ts';
import type { UnsavedTexts } from '../document/unsaved-texts.ts';
import type { DraftState, ScreenState } from './workspace.ts';

interface TypedPromptsParts {
  document: CanvasDocumentBase;
  screen: StoreApi<ScreenState>;
  drafts: StoreApi<DraftState>;
  unsavedPrompts: UnsavedTexts;
}

/** What goes with a prompt that the seller has typed. */
interface Typing {
  /** What may stand on the card for it to take its place. */
  began: Set<string>;
  /** What of it is a script. It is kept for the next text card: on this one, nobody would know it for a script. */
  script: string;
  /** The card has had it. What is written elsewhere from now on shows in its place. */
  isSaved: boolean;
}

const writtenElsewhere = '生成指令已在别处更新，你输入的内容未保存；重新打开画布可看到新的指令';
const runsNow = '卡片正在生成，新的生成指令请在完成后保存';

/** The prompts of the cards, as typed for the next generation. They are kept here until their cards have them. */
export function createTypedPrompts({ document, screen, drafts, unsavedPrompts }: TypedPromptsParts) {
  const { keyOf, nodeOf, currentId } = document;
  /** By the keys of the cards. */
  const typings = new Map<string, Typing>();

  const onCard = (nodeId: string) => cardPrompt(nodeOf(nodeId));

  /** Undefined: the card's own shows. */
  function typedPrompt(nodeId: string): string | undefined {
    const key = keyOf(nodeId);
    const typing = typings.get(key);
    const isReplaced = typing?.isSaved && !typing.began.has(onCard(key));
    return isReplaced ? undefined : drafts.getState().prompts[key];
  }

  function setNodePrompt(nodeId: string, text: string, script?: string): void {
    const key = keyOf(nodeId);
    const known = typedPrompt(key) === undefined ? undefined : typings.get(key);
    const typing = { began: new Set([onCard(key)]), script: '', ...known, ...(script && { script }), isSaved: false };
    typings.set(key, typing);
    // The program may end at any moment.
    unsavedPrompts.keep(currentId(key), { text: ownWords(text, typing), began: [...typing.began] });
    drafts.setState(({ prompts }) => ({ prompts: { ...prompts, [key]: text } }));
  }

  /** As a run leaves it on the card. */
  const asOrdered = (nodeId: string, prompt: string) =>
    withoutTexts(prompt, upstreamNodes(document.state.getState(), currentId(nodeId)).map(nodeDocumentText));

  const isOnCard = (key: string, prompt: string, typing: Typing) =>
    [prompt, ownWords(prompt, typing), asOrdered(key, prompt)].includes(onCard(key));

  /** Typing may have gone on since. */
  function settle(key: string, prompt: string): void {
    const typing = typings.get(key);
    if (!typing || drafts.getState().prompts[key] !== prompt || !isOnCard(key, prompt, typing)) return;
    typing.began.add(onCard(key));
    typing.isSaved = true;
    unsavedPrompts.keep(currentId(key));
  }

  /** Runs are made from the settings of a card: those of one that runs stay as they are. */
  function isBeingRun({ id, status, active_run }: CanvasNode): boolean {
    const { submittingNodeIds, recoveryNodeIds } = document.state.getState();
    // What is still being prepared when the canvas is left is never sent.
    const isPrepared = document.isOpen() && submittingNodeIds.has(id);
    return isPrepared || recoveryNodeIds.has(id) || isNodeBusy({ status, active_run });
  }

  async function savePrompt(key: string): Promise<void> {
    const [prompt, typing] = [typedPrompt(key), typings.get(key)];
    if (prompt === undefined || !typing) return;
    const text = ownWords(prompt, typing);
    const isWanted = () => {
      const node = nodeOf(key);
      if (!node || !document.isHeld(node.id) || isOnCard(key, prompt, typing) || isBeingRun(node)) return false;
      return typing.began.has(cardPrompt(node));
    };
    const save = () =>
      document.change(
        '生成指令未能保存',
        (mark) => {
          const { id = '', editor_state } = nodeOf(key) ?? {};
          const settings = { ...editor_state, message: text };
          return document.apiClient.patchCanvasNode(document.canvasId, id, { editor_state: settings, ...mark });
        },
        (reply) => {
          document.takeNode(reply);
          return true;
        },
        isWanted,
      );
    typing.began.add(text);
    // Something else on the canvas may have changed elsewhere, so it gets a second try.
    const isSaved = (await save()) || (await save());
    settle(key, prompt);
    const node = nodeOf(key);
    // A request that failed has said so, and so has undo of a card that is gone for good.
    if (isSaved || !node || !document.isHeld(node.id) || isOnCard(key, prompt, typing) || isWanted()) return;
    if (document.isOpen()) screen.setState({ notice: isBeingRun(node) ? runsNow : writtenElsewhere });
  }

  return {
    nodePrompt: (nodeId: string): string => typedPrompt(nodeId) ?? onCard(nodeId),
    setNodePrompt,

    savePrompts: async (): Promise<void> =>
      void (await Promise.all(Object.keys(drafts.getState().prompts).map(savePrompt))),

    /** Once the canvas has been read: those that their cards didn't get before it was left, or the program ended. */
    restorePrompts(): void {
      for (const [id, { text, began }] of unsavedPrompts.all()) {
        if (nodeOf(id) && began.includes(onCard(id))) setNodePrompt(id, text);
        else unsavedPrompts.keep(id);
      }
    },

    /** A run puts the prompt on its card. What comes back is for when it has left. */
    beginOrder(nodeId: string, prompt: string): () => void {
      const key = keyOf(nodeId);
      typings.get(key)?.began.add(asOrdered(key, prompt));
      return () => settle(key, prompt);
    },
  };
}

/** What stands on the card itself. */
const cardPrompt = (node: CanvasNode | undefined): string =>
  [node?.editor_state?.message, node?.current_payload?.prompt].find((text) => typeof text === 'string') ?? '';

/** The seller may have written on right behind the script. */
const ownWords = (prompt: string, { script }: Pick<Typing, 'script'>) =>
  script ? prompt.replace(script, '').trim() : prompt;
