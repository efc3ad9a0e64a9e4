/*
 * Checks an image action, names the folder for its run and builds the task records that the run is
 * tracked by. The check gives reference addresses in the order of the action's ids, in the form
 * that the records take them. Record and request ids are derived from the run id and the image's
 * position, so the same run always leads to the same ids.
 */
import { Refusal } from '../../core/base/refusal.ts';
import type { StoredGenerationTask } from '../../core/base/stored-generation-task.ts';
import { isOnNewerRoad } from '../../core/contracts/generation-v2/models.ts';
import { normalizeImageModel } from '../../core/contracts/image-models/catalogue.ts';
import { validateImageModelSelection } from '../../core/contracts/image-models/selection.ts';
import { requestByModel } from '../../core/contracts/multi-image/request-by-model.ts';
import { refuseUnless } from '../../core/contracts/refuse-unless.ts';
import { isStrictHttpsAddress } from '../../core/contracts/web-address.ts';
import { joinWindowsPath } from '../../core/tasks/output-folders.ts';
import type { AgentAsset, AgentImageAction } from '../conversation.ts';
import type { AgentRunContext } from './run-context.ts';

/** These models make one image with each request. */
const hasOneOutput = (model: string) => model === 'image_gpt' || isOnNewerRoad(model);

/** Checks what a run is to make; gives the addresses of its reference pictures. */
export function checkAgentImageAction(action: AgentImageAction, assets: readonly AgentAsset[]): string[] {
  const { model, count, prompt, asset_ids: ids } = action;
  // A name that normalizing would change is refused, not silently replaced by another model.
  refuseUnless(normalizeImageModel(model) === model, '请选择当前支持的图片模型');
  const selection = validateImageModelSelection(model, action);
  if (!selection.ok) throw new Refusal(selection.error);
  refuseUnless(Number.isInteger(count) && count >= 1 && count <= 10, '图片张数必须为 1–10 张');
  refuseUnless(prompt.trim() !== '', '请填写图片提示词');
  refuseUnless(Array.isArray(ids) && new Set(ids).size === ids.length, '参考图标识重复');
  return ids.map((id) => {
    // An asset of another kind counts as missing, even if its id fits.
    const asset = assets.find((one) => one.id === id && one.kind === 'image');
    if (!asset) throw new Refusal(`参考图 ${id} 不在当前对话中`);
    refuseUnless(isStrictHttpsAddress(asset.url), '参考图需要已上传的 HTTPS 地址');
    return asset.url;
  });
}

/** Each run has a folder of its own. */
export function agentRunOutputDir(pageFolder: string, runId: string): string {
  refuseUnless(pageFolder.trim() !== '', '请先设置图片输出目录');
  // The id becomes part of a folder name, so separators, dots and spaces are kept out. Run r1 gets
  // the folder Agent-r1 below the page folder.
  refuseUnless(/^[A-Za-z0-9_-]{1,100}$/.test(runId), '生成轮次标识无效');
  return joinWindowsPath(pageFolder.trim(), `Agent-${runId}`);
}

/**
 * Count and addresses are not checked again when the records are built, so the action has to pass
 * checkAgentImageAction first.
 */
interface NewRun {
  id: string;
  conversationId: string;
  action: AgentImageAction;
  urls: readonly string[];
  outputDir: string;
  createdAt: string;
}

/** One record for each image. Images that come with one request share its id. */
export function agentRunRecords(run: NewRun, context: AgentRunContext): StoredGenerationTask[] {
  // The addresses also go into the details, joined by line breaks; run-reply.ts splits them again
  // to tell references from results.
  const { action, urls, id: runId, createdAt } = run;
  const { model, count, ratio, resolution } = action;
  return Array.from({ length: count }, (_, index): StoredGenerationTask => {
    // For three images of run r1, a model with one output gets requests r1-1, r1-2 and r1-3, each
    // for one image at resultIndex 0. Another model gets the single request r1-1 for three images,
    // and its records take the result indexes 0, 1 and 2.
    const requestId = `${runId}-${hasOneOutput(model) ? index + 1 : 1}`;
    // The record id stays distinct even where the request id is shared, which matters because
    // saving uses it as the file's base name.
    return {
      id: `${runId}-${index + 1}`,
      storageAccountScope: context.account.accountScope,
      businessMode: context.businessMode,
      page: 'multi_image',
      workspace: '图片生成',
      title: `Agent 图片 ${index + 1}`,
      outputCount: '1',
      status: '准备生成',
      progress: 0,
      operator: context.session.actor_user_name || '当前账号',
      selectedClientModel: model,
      outputDir: run.outputDir,
      resultIndex: hasOneOutput(model) ? 0 : index,
      generationBatchId: runId,
      ...(isOnNewerRoad(model) && { generationRoute: 'v2' }),
      generationSubmissionState: 'unconfirmed',
      regenerateRequest: requestByModel(model, {
        businessMode: context.businessMode,
        sizeTier: resolution,
        aspectRatio: ratio,
        outputCount: hasOneOutput(model) ? 1 : count,
        prompt: action.prompt.trim(),
        urls,
        clientRequestId: requestId,
      }),
      details: {
        agentConversationId: run.conversationId,
        agentRunId: runId,
        agentReferenceUrls: urls.join('\n'),
        比例: ratio,
        清晰度: resolution,
      },
      createdAt,
      updatedAt: createdAt,
    };
  });
}
