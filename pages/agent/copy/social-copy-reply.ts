/*
 * Turns an unchecked reply into a result whose fields are all present, and a result into one text
 * for the clipboard. Missing values become empty texts or lists, so the panel never has to test
 * for undefined. A reply that failed leaves by an exception, whose message is later worded for the
 * seller.
 */
import { isRefusal } from '../../core/api/transport/reply-envelope.ts';
import { isRecord } from '../../core/base/read-first.ts';
import { recordOrEmpty, scalarText } from '../../core/base/reply-readers.ts';
import { hashtagList, scalarTextList } from './copy-texts.ts';

export interface SocialCopyResult {
  titleOptions: string[];
  body: string;
  topics: string[];
  imageTextSuggestions: string[];
  riskWarnings: string[];
  chargedPoints: string;
  estimatedPoints: string;
  taskId: string;
  status: string;
}

/** Reads the service's whole answer. Throws with its words when it tells of a failure and brings nothing. */
export function parseSocialCopyReply(value: unknown): SocialCopyResult {
  const reply = recordOrEmpty(value);
  // The copy may stand in `data` or at the top of the reply. Charge, task and status are read from
  // the top only.
  const data = isRecord(reply.data) ? reply.data : reply;
  const estimated = reply.estimated_points ?? reply.estimatedPoints ?? data.estimated_points ?? data.estimatedPoints;
  const result = {
    titleOptions: scalarTextList(data.title_options ?? data.titleOptions),
    body: scalarText(data.body),
    topics: scalarTextList(data.topics),
    imageTextSuggestions: scalarTextList(data.image_text_suggestions ?? data.imageTextSuggestions),
    riskWarnings: scalarTextList(data.risk_warnings ?? data.riskWarnings),
    chargedPoints: scalarText(reply.charged_points ?? reply.chargedPoints),
    estimatedPoints: scalarText(estimated),
    taskId: scalarText(reply.task_id ?? reply.taskId),
    status: scalarText(reply.status),
  };
  // Only the copy itself counts; a reply with just a task number or an estimate is still empty.
  const isEmpty = !result.body && listsOf(result).every(({ length }) => length === 0);
  const saysNo = isRefusal(reply) || result.status.toLowerCase().includes('fail');
  // `success: false` throws even when copy came along. Any weaker sign of failure, such as the
  // status 'FAILED', counts only when nothing was brought.
  if (reply.success === false || (isEmpty && saysNo)) {
    // Takes the first field that is not null or undefined. An empty `message` therefore ends the
    // search, and the general words below step in.
    const reason = reply.message ?? reply.msg ?? reply.error ?? reply.reason ?? reply.detail;
    throw new Error(scalarText(reason) || '文案生成失败');
  }
  return result;
}

const listsOf = ({ titleOptions, topics, imageTextSuggestions, riskWarnings }: SocialCopyResult) => [
  titleOptions,
  topics,
  imageTextSuggestions,
  riskWarnings,
];

/** Sections with an empty line between them; empty ones are left out. */
export function joinSections(sections: readonly (readonly [title: string, text: string])[]): string {
  return sections
    .filter(([, text]) => text !== '')
    .map(([title, text]) => `${title}${text}`)
    .join('\n\n');
}

export function socialCopyFullText(result: SocialCopyResult, isDouyin: boolean): string {
  // The first section has a fixed text, so the heading is there even when the rest is empty: 抖音图文
  // and 文案 join to 抖音图文文案.
  return joinSections([
    [isDouyin ? '抖音图文' : '小红书笔记', '文案'],
    ['标题建议：\n', result.titleOptions.join('\n')],
    ['正文文案：\n', result.body],
    ['话题标签：\n', hashtagList(result.topics).join(' ')],
    ['图片页文字建议：\n', result.imageTextSuggestions.join('\n')],
    ['风险提示：\n', result.riskWarnings.join('\n')],
  ]);
}
