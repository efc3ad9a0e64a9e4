import type { PresenterForm, ScriptDraft } from './presenter-form.ts';
import { makeDigitalHumanRequestId } from './request-journal.ts';
import { isReadyAudio, spokenTextOf, type TaskRecord } from './tasks/task-record.ts';

/** How the text in the field, the list and what is voiced follow from one another. */

type Scripts = Pick<PresenterForm, 'script' | 'drafts' | 'written'>;
type ListWithAudios = Pick<PresenterForm, 'drafts'> & { audios: readonly TaskRecord[] };

const usualDrafts = 20;
/** Of the text in the field when it is voiced without being in the list. */
export const fieldDraftId = 'current-script';

/**
 * New texts come first; one that is there already moves up. Of a long list the oldest leave that have their audio. The
 * others stay, however many there are: they were paid for or typed, and stand nowhere else.
 */
export function withDrafts(
  { drafts, audios }: ListWithAudios,
  texts: readonly string[],
  source: ScriptDraft['source'],
): readonly ScriptDraft[] {
  const createdAt = new Date().toISOString();
  const added = texts.map((text) => ({ id: makeDigitalHumanRequestId('dh-script-draft'), text, source, createdAt }));
  const earlier = drafts.filter(({ text }) => !texts.includes(text));
  const spoken = audios.filter(isReadyAudio).map(spokenTextOf);
  const tooMany = Math.max(0, added.length + earlier.length - usualDrafts);
  const leaving = earlier
    .filter(({ text }) => spoken.includes(text))
    .toReversed()
    .slice(0, tooMany);
  return [...added, ...earlier.filter((draft) => !leaving.includes(draft))];
}

/** What the seller makes of a text that the service has written takes its place in the list. */
export function listedDrafts({ script, drafts, written }: Scripts): readonly ScriptDraft[] {
  const text = script.trim() || written?.text;
  return text ? drafts.map((draft) => (draft.id === written?.id ? { ...draft, text } : draft)) : drafts;
}

/** The place in the list of a text that is put into the field. What the seller has added himself stays as it is. */
export const writtenDraft = (drafts: readonly ScriptDraft[], text: string): PresenterForm['written'] =>
  drafts.find((draft) => draft.source === 'ai' && draft.text === text);

/** Both stay in the list: the text in the field, and the one that it was made of. The next one is written over it. */
export function withFieldAdded(form: Scripts & ListWithAudios): Omit<Scripts, 'script'> {
  const text = form.script.trim();
  const drafts = listedDrafts({ ...form, script: '' });
  const isListed = drafts.some((draft) => draft.text === text);
  return { drafts: isListed ? drafts : withDrafts({ ...form, drafts }, [text], 'manual'), written: undefined };
}

/** It is in the field alone: neither in the list nor made of a text there. */
export function isUnlisted({ drafts, script }: Omit<Scripts, 'written'>): boolean {
  const text = script.trim();
  return text !== '' && !drafts.some((draft) => draft.text === text);
}

/**
 * The list, or the text that is in the field alone once all of the list has been voiced. What the service has written twice
 * is spoken once.
 */
export function scriptsToVoice(form: Omit<Scripts, 'written'>, voiced: readonly string[]): readonly ScriptDraft[] {
  const { drafts, script } = form;
  if (isUnlisted(form) && drafts.every(({ text }) => voiced.includes(text))) {
    return [{ id: fieldDraftId, text: script.trim(), source: 'manual', createdAt: '' }];
  }
  return drafts.filter(({ text }, place) => drafts.findIndex((draft) => draft.text === text) === place);
}
