/*
 * Applies what the seller changes on the designer page to the shared state and keeps a draft of
 * it. Changes of type, count or model rebuild the rows or choices that depend on them, while new
 * photos or notes mark an analysis as out of date. keepChanges compares two states and writes the
 * draft, at once when an analysis begins or ends and otherwise after a short pause. Photos and
 * notes are not among the draft's fields.
 */
import type { DesignerBase } from './designer-base.ts';
import { type DesignerState, isBusy } from './designer-state.ts';
import { setPromptItems } from './image-types.ts';
import { relabelMaterials, type SetMaterial } from './materials.ts';
import { writeSetPromptDraft } from './prompt-draft.ts';
import {
  choicesForModel,
  defaultSetRatio,
  olderModelSetCapabilities,
  ratiosOfModel,
  type SetChoices,
  type SetMode,
} from './set-choices.ts';

const draftPauseMs = 300;

/** What the draft is made of. */
const draftFields = [
  'mode',
  'count',
  'model',
  'ratio',
  'resolution',
  'format',
  'rows',
  'prompts',
  'analysedPrompts',
  'analysedPhotos',
  'meanwhile',
  'currentSetId',
] as const;
type DraftParts = Pick<DesignerState, (typeof draftFields)[number]>;

/** What the seller changes on the page. It costs nothing, and belongs to the next set. */
export function createPageChoices(base: DesignerBase) {
  const { set, state } = base;
  // True while a write is waiting. Further changes join it, since keepDraft reads the state only
  // when it runs.
  let isKeepingSoon = false;

  /** Photos or notes have changed, and they decide what an analysis says. */
  function markAnalysisStale(): void {
    const { analysisId, meanwhile } = state();
    // Noted before the check below, so a change counts even when there is no analysis yet to mark
    // as stale.
    set({ meanwhile: { ...meanwhile, hasOtherInput: true } });
    if (!analysisId) return;
    set({ isStale: true });
    base.remark('分析结果已过期，请重新分析', ['isStale']);
  }

  // Gives twelve places whatever comes in, with index counted from 1. From ['a'], index 3 and 'c'
  // it makes 'a', '', 'c' and nine empty ones. An index above 12 changes nothing.
  const withPrompt = (prompts: readonly string[], index: number, prompt: string): string[] =>
    Array.from({ length: 12 }, (_, place) => (place === index - 1 ? prompt : (prompts[place] ?? '')));

  return {
    changeSetMode(mode: SetMode): void {
      // Choosing the current type again must do nothing, because the lines below throw away every
      // prompt.
      if (isBusy(state()) || mode === state().mode) return;
      const ratio = defaultSetRatio(mode);
      const rows = setPromptItems({ mode, count: state().count });
      set({ mode, ratio, rows, prompts: [], analysisId: '', isStale: false });
      base.remark('已更新套图类型，可逐张手动填写提示词或重新分析商品图');
    },

    changeSetCount(count: number): void {
      const { analysisId, rows, mode } = state();
      // Those of an analysis were written for a set of its size.
      const written = analysisId ? [] : rows;
      // The words of rows that drop out stay in prompts. Going from 9 to 4 and back to 9 therefore
      // still has the texts of rows 5 to 9.
      const prompts = written.reduce((all, { index, prompt }) => withPrompt(all, index, prompt), [...state().prompts]);
      set({ count, prompts, rows: setPromptItems({ mode, count }, prompts), analysisId: '', isStale: false });
      base.remark(`已准备 ${count} 个提示词输入框，可逐张填写后直接生图`);
    },

    changeSetModel(model: string): void {
      set(choicesForModel(state(), model));
      // Has to follow the set above, since it reads the new model from the state.
      switchRatio();
    },

    changeChoice: (changes: Partial<Pick<SetChoices, 'ratio' | 'resolution' | 'format'>>) => set(changes),

    updateSetItem(index: number, prompt: string): void {
      const { rows, prompts, meanwhile } = state();
      // A row is listed once however often it is typed in.
      const typedRows = meanwhile.typedRows.includes(index) ? meanwhile.typedRows : [...meanwhile.typedRows, index];
      set({
        rows: rows.map((row) => (row.index === index ? { ...row, prompt } : row)),
        prompts: withPrompt(prompts, index, prompt),
        meanwhile: { ...meanwhile, typedRows },
      });
    },

    writeByHand(): void {
      set({ analysisId: '', isStale: false });
      base.remark('已切换为手动提示词，当前逐图内容可继续编辑');
    },

    changeNotes(notes: string): void {
      set({ notes });
      markAnalysisStale();
    },

    updateMaterials(change: (materials: readonly SetMaterial[]) => readonly SetMaterial[]): void {
      // Numbers are given here, after any change, so callers may hand over photos without a label
      // or more than five.
      set({ materials: relabelMaterials(change(state().materials)) });
      markAnalysisStale();
    },

    /** What the service offers for sets just now. Without an answer the defaults hold. */
    async loadCapabilities(): Promise<void> {
      if (!base.session()?.access_token) return;
      const reply = await base.apiClient.getEcommerceSetCapabilities().catch(() => undefined);
      // Asked after the wait, as the page may have been left or the account changed in the
      // meantime.
      if (!base.isWanted() || !reply) return;
      set({ capabilities: olderModelSetCapabilities(reply) });
      switchRatio();
    },

    keepDraft,
    keepChanges(now: DesignerState, before: DesignerState): void {
      // What an analysis may replace, and what it has brought, lies nowhere else.
      if (!before.pending !== !now.pending) keepDraft();
      else if (draftFields.some((name) => now[name] !== before[name])) keepDraftSoon();
    },
  };

  /** Writing takes longer than all else that a pressed key costs. */
  function keepDraftSoon(): void {
    if (isKeepingSoon) return;
    isKeepingSoon = true;
    void base.clock.pause(draftPauseMs).then(() => {
      isKeepingSoon = false;
      // The pause may end after the page was given up, and a late write could then replace a newer
      // draft.
      if (base.isWanted()) keepDraft();
    });
  }

  function keepDraft(): void {
    const parts: DraftParts = state();
    const { mode, count, model, ratio, resolution, format, rows, prompts, currentSetId: setId } = parts;
    const { analysedPrompts, analysedPhotos, meanwhile } = parts;
    // Starts from the stored prompts and lays the visible rows over them, so texts beyond the
    // present count are kept too.
    const all = rows.reduce((list, { index, prompt }) => withPrompt(list, index, prompt), [...prompts]);
    // Rows that still read as the analysis wrote them. If it brought 'a' and 'b' and the seller
    // changed the second, this gives [1]. Empty prompts do not count.
    const analysedRows = all.flatMap((prompt, place) => (prompt && prompt === analysedPrompts[place] ? place + 1 : []));
    const written = { prompts: all, typedRows: meanwhile.typedRows, analysedRows, analysedPhotos, setId };
    const draft = { mode, count, model, ratio, resolution, format, ...written };
    writeSetPromptDraft(base.storage, base.account, base.businessMode, draft);
  }

  function switchRatio(): void {
    const { model, ratio: old, capabilities, analysisId, pending } = state();
    const offered = capabilities[model]?.ratios ?? [];
    const [first] = offered;
    // The ratio stays if nothing is known of the model or it offers the old one, and also while an
    // analysis stands or runs, whose prompts belong to the chosen ratio.
    if (!first || offered.includes(old) || analysisId || pending) return;
    // 3:4 is preferred over the first one offered. With 1:1 and 3:4 on offer and 21:9 chosen
    // before, it becomes 3:4.
    const ratio = ratiosOfModel(model, capabilities).includes('3:4') ? '3:4' : first;
    set({ ratio });
    base.remark(`当前模型不支持 ${old}，已切换为 ${ratio}；请确认画面比例。`, ['model', 'ratio']);
  }
}

export type PageChoices = ReturnType<typeof createPageChoices>;
