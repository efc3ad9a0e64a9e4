/*
 * Turns the service's reply to an analysis into numbered rows, or throws a refusal whose text the
 * seller can read. A set is taken whole or not at all: one template text, one dropped prompt or
 * one wrong number refuses it. The snapshots at the end reduce an outcome to plain data, for a
 * record that outlives the page.
 */
import { friendlyErrorText } from '../../core/api/error-texts/customer-message.ts';
import { readFirstText } from '../../core/base/read-first.ts';
import { Refusal } from '../../core/base/refusal.ts';
import { recordOrEmpty, scalarText } from '../../core/base/reply-readers.ts';
import type { EcommerceSetPendingTask } from '../../core/contracts/ecommerce-set/pending-request.ts';
import {
  hasPromptBeyondRatio,
  isTemplateInstructionText,
  stripRatioMentions,
} from '../../core/contracts/ecommerce-set/ratio-mentions.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isWholeNumber } from '../../core/contracts/whole-number.ts';
import { type SetPromptItem, setImageTypes } from './image-types.ts';
import { analysisIdOf, isFailedReply, replyItems } from './service-replies.ts';
import { setDesignerErrorText } from './set-errors.ts';

const typeKeys = ['image_type', 'imageType', 'type'];
/**
 * The template check, the rows and the snapshot all read a prompt through this list, so a further
 * spelling belongs here and nowhere else.
 */
const promptKeys = ['prompt', 'positive_prompt', 'positivePrompt'];
const negativeKeys = ['negative_prompt', 'negativePrompt'];
/** With a longer one no request of its set could be written down. */
const longestPrompt = 100_000;

/**
 * Also used by the run, for a reply that brings neither a task nor prompts.
 */
export const unclearAnalysisText = '分析结果暂无法确认，请重试；如仍失败请联系支持。';

const textsOf = (list: unknown): string[] => (Array.isArray(list) ? list.map(scalarText).filter(Boolean) : []);

/** The prompts that an analysis has brought. All of them are whole, or it is refused. */
export function analysedSet(
  reply: unknown,
  record: EcommerceSetPendingTask,
): { analysisId: string; rows: SetPromptItem[] } {
  if (isFailedReply(reply)) throw new Refusal(setDesignerErrorText(reply, 'analysis'));
  // This looks at the texts as they came, before any row is dropped, and one such item is enough.
  // Later checks would blame the count instead.
  const hasTemplate = replyItems(reply).some((item) => isTemplateInstructionText(readFirstText(item, promptKeys)));
  refuseUnless(!hasTemplate, '分析内容不完整，请重新分析或手动填写提示词。');
  const analysisId = analysisIdOf(reply);
  refuseUnless(analysisId !== '', unclearAnalysisText);
  const rows = parseAnalysisItems(reply, record);
  refuseUnless(rows.length > 0, '未收到逐图提示词，请重新分析或手动填写。');
  // Rows must stand in order and without a gap. For four images, 1, 3, 2, 4 fails at the second
  // place, where 2 is due.
  const isNumbered = rows.length === record.imageCount && rows.every(({ index }, place) => index === place + 1);
  refuseUnless(isNumbered, '模型分析异常：逐图结果数量或索引与本次套图不一致，请重新分析。');
  return { analysisId, rows };
}

function parseAnalysisItems(reply: unknown, record: EcommerceSetPendingTask): SetPromptItem[] {
  const { mode, imageCount, references } = record;
  const types = setImageTypes(mode, imageCount);
  const rows = replyItems(reply).map((given, place): SetPromptItem => {
    const item = recordOrEmpty(given);
    // An item without a number takes that of its place: the third one becomes 3.
    const index = item.index ?? place + 1;
    const prompt = readFirstText(item, promptKeys);
    // A number outside 1 to the image count becomes -1, which fits no place, so the set is refused
    // and not renumbered. A prompt over the limit is emptied, never cut short. A given list of
    // references counts even when it is empty; only without a list do those of the record step in.
    return {
      index: isWholeNumber(index, 1, imageCount) ? index : -1,
      image_type: readFirstText(item, typeKeys) || types[place] || `套图 ${place + 1}`,
      references: Array.isArray(item.references) ? textsOf(item.references) : references,
      prompt: prompt.length > longestPrompt ? '' : stripRatioMentions(prompt),
      negative_prompt: readFirstText(item, negativeKeys),
    };
  });
  // A dropped row isn't closed up: one lost out of four leaves three, and the caller's count
  // refuses them.
  return rows.filter(({ prompt }) => hasPromptBeyondRatio(prompt));
}

/** An answer as it is kept for the next time that the page opens. */
export function analysisSnapshot(reply: unknown) {
  // The prompts are kept as they came, with ratios and without any check; the field names are
  // among those that the key lists above read.
  const items = replyItems(reply).map((given) => {
    const item = recordOrEmpty(given);
    return {
      index: item.index,
      image_type: readFirstText(item, typeKeys),
      references: textsOf(item.references),
      prompt: readFirstText(item, promptKeys),
      negative_prompt: readFirstText(item, negativeKeys),
    };
  });
  return { status: 'completed', analysis_id: analysisIdOf(reply), items };
}

/**
 * Takes a thrown error or a failed reply, and keeps only the finished sentence.
 */
export const failureSnapshot = (error: unknown) => ({
  status: 'failed',
  message: friendlyErrorText(setDesignerErrorText(error, 'analysis')),
});
