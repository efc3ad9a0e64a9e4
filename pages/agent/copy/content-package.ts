/*
 * Turns a draft into a request for a text and the reply into a result that can be shown. Facts
 * that have no field of their own are written as lines into the usage scene. The reply is read
 * leniently, with several possible names for a value. contentAgentResultText joins the parts into
 * one text, which serves the page and also tells the parser whether the reply brought any content
 * at all.
 */
import type { ApiClient } from '../../core/api/client/create-client.ts';
import { isRefusal } from '../../core/api/transport/reply-envelope.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { firstTextOrNumberField, recordOrEmpty } from '../../core/base/reply-readers.ts';
import { makeClientRequestId } from '../../core/tasks/request-ids.ts';
import {
  type ContentAgentDraft,
  contentKindOptions,
  contentPlatformOf,
  contentPlatformOptions,
} from './content-draft.ts';
import { trimmedTextList } from './copy-texts.ts';
import { joinSections } from './social-copy-reply.ts';

export interface ContentAgentResult {
  taskId: string;
  status: string;
  titleOptions: string[];
  body: string;
  topics: string[];
  imageTextSuggestions: string[];
  riskWarnings: string[];
  chargedPoints: string;
  /** What the service says about it. */
  rawMessage: string;
  /** The service says that it brought nothing about. */
  hasFailed: boolean;
}

/** The kind as the service knows it; undefined for any other. */
const contentKindRequestType = ({ kind }: Pick<ContentAgentDraft, 'kind'>): string | undefined =>
  contentKindOptions.find(({ value }) => value === kind)?.value;

/**
 * An error thrown by the call itself passes on to the caller. Only a reply that arrived is turned
 * into a result with hasFailed.
 */
export async function requestContentPackage(
  { generateContentPackage }: Pick<ApiClient, 'generateContentPackage'>,
  draft: ContentAgentDraft,
): Promise<ContentAgentResult> {
  const { requirement, materialBrief, durationSeconds } = draft;
  const platform = contentPlatformOf(draft);
  const chosen = contentPlatformOptions.find(({ value }) => value === draft.platform);
  // Parts that are empty or false are filtered out before joining. For "kuaishou" with 30 seconds
  // the lines "目标平台：快手" and "目标时长：30秒" are added; for "xiaohongshu" the platform line is left out,
  // as the platform field already says it.
  const scene = [
    requirement,
    materialBrief && `素材说明：${materialBrief}`,
    chosen && chosen.value !== platform && `目标平台：${chosen.label}`,
    durationSeconds && `目标时长：${durationSeconds}秒`,
  ];
  const reply = await generateContentPackage({
    platform,
    content_type: contentKindRequestType(draft),
    tone: draft.tone,
    product_name: draft.productName,
    category: draft.category,
    selling_points: draft.sellingPoints,
    target_audience: draft.targetAudience,
    usage_scene: scene.filter(Boolean).join('\n'),
    offer: '',
    avoid_terms: '',
    client_request_id: makeClientRequestId('content-agent'),
  });
  return parseContentAgentReply(reply);
}

/** Never throws: a reply that tells of a failure is shown, too. */
export function parseContentAgentReply(value: unknown): ContentAgentResult {
  const reply = recordOrEmpty(value);
  // The texts may lie under data or directly in the reply. Task id, status, points and message are
  // read from the outer reply in both cases.
  const data = typeof reply.data === 'object' && reply.data !== null ? recordOrEmpty(reply.data) : reply;
  const result = {
    taskId: firstTextOrNumberField(reply, ['task_id', 'taskId', 'id']),
    status: firstTextOrNumberField(reply, ['status'], 'completed'),
    titleOptions: firstList(data, ['title_options', 'titleOptions', 'titles']),
    body: firstTextOrNumberField(data, ['body', 'content', 'script', 'caption', 'prompt', 'text']),
    topics: firstList(data, ['topics', 'tags']),
    imageTextSuggestions: firstList(data, ['image_text_suggestions', 'imageTextSuggestions', 'suggestions']),
    riskWarnings: firstList(data, ['risk_warnings', 'riskWarnings', 'warnings']),
    chargedPoints: firstTextOrNumberField(reply, ['charged_points', 'chargedPoints'], '0'),
    rawMessage: firstTextOrNumberField(reply, ['message', 'msg', 'reason', 'detail']),
  };
  // Risk warnings alone already count as content, because they are part of the joined text.
  const isEmpty = contentAgentResultText(result) === '';
  // An explicit success of false marks a failure even if there is text, and the text is kept. A
  // reply that otherwise looks like a refusal counts as failed only when it is empty.
  return { ...result, hasFailed: reply.success === false || (isEmpty && isRefusal(reply)) };
}

/**
 * Takes the first name with a truthy value, and an empty list is truthy: with title_options [] and
 * titles ["A"], the empty list is used.
 */
const firstList = (data: Fields, names: readonly string[]) =>
  trimmedTextList(names.map((name) => data[name]).find(Boolean));

/**
 * The parameter leaves out hasFailed because the parser calls this before that flag is known. The
 * parser also relies on an empty string when no section has text.
 */
export function contentAgentResultText(result: Omit<ContentAgentResult, 'hasFailed'> | undefined): string {
  if (!result) return '';
  return joinSections([
    ['标题：\n', result.titleOptions.join('\n')],
    ['正文/脚本文案：\n', result.body],
    ['话题：', result.topics.join(' ')],
    ['配图建议：\n', result.imageTextSuggestions.join('\n')],
    ['风险提醒：\n', result.riskWarnings.join('\n')],
  ]);
}
