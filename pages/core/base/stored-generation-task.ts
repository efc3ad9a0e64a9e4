import type { BusinessMode } from './business-mode.ts';
import type { TaskStatus } from './task-states.ts';

export type RuntimeStepStatus = 'pending' | 'active' | 'done' | 'failed';

/** One line of the step list beside a submit button. */
export interface RuntimeStep {
  label: string;
  status: RuntimeStepStatus;
  /** Local time of day; "--:--:--" while unset. */
  time: string;
  detail?: string;
}

export type GenerationSubmissionState = 'unconfirmed' | 'unknown' | 'quote_changed' | 'rejected';

/** The request body as it was or will be sent, and the route that takes it. */
export interface RegenerateRequest {
  submitMethod: 'generation' | 'generation-v2';
  payload: Record<string, unknown>;
}

/** How many images the service returns for a request, and how they become the ones that are kept. */
export interface SliceSpec {
  serverOutputCount: number;
  displayOutputCount: number;
  /** The grid of the mother image, 1 to 6 each way. */
  rows: number;
  cols: number;
  /** "w:h" of every tile; '' where nobody knows it any more: the cells then stay whole. */
  tileRatio: string;
  /** Names the cached files; some names also stand for rules of their own. */
  sourceBaseName: string;
  /** The results are used as they come. */
  singleOutput: boolean;
}

/** How the results of a task become files below its `outputDir`. What is left out follows from page and market. */
export interface SaveAs {
  /** Begins the names of the files. */
  baseName?: string;
  subDirs?: readonly string[];
  slice?: SliceSpec;
}

/** What pages and roads note beside the fields that all records have. The seller reads some of it, so those names are Chinese. */
type TaskDetail =
  | 'SKU 数量'
  | 'agentConversationId'
  | 'agentReferenceUrls'
  | 'agentRunId'
  | 'buyerShowRowId'
  | 'ecommerceRegenerationKey'
  | 'ecommerceRegenerationPreview'
  | 'film'
  | 'generationDraftKey'
  | 'generationProtocolError'
  | 'lostSince'
  | 'model'
  | 'movement'
  | 'notFoundSince'
  | 'orderedThing'
  | 'outfitGarmentId'
  | 'outfitLegacySerializedBody'
  | 'outfitGarmentName'
  | 'outfitModelId'
  | 'outfitModelName'
  | 'outfitOriginalCreatedAt'
  | 'outfitPairId'
  | 'packageCreatedAt'
  | 'packageDraftKey'
  | 'packageIsLeaving'
  | 'packageProductId'
  | 'packageProductName'
  | 'packageRootDir'
  | 'packageStep'
  | 'packageTaskIds'
  | 'parentRequestId'
  | 'photo'
  | 'poseGarmentAssetId'
  | 'poseGarmentName'
  | 'poseGarmentOutputNumber'
  | 'poseGenerationJobId'
  | 'poseGenerationPoseKey'
  | 'poseGenerationReferenceVersion'
  | 'poseModelAssetId'
  | 'poseModelName'
  | 'poseOrder'
  | 'poseTemplateName'
  | 'productPhoto'
  | 'prompt'
  | 'ratio'
  | 'resolution'
  | 'seconds'
  | 'signature'
  | 'sourceIndex'
  | 'taskRole'
  | 'videoScript'
  | '上传图片'
  | '保存目录'
  | '分辨率'
  | '参考图数量'
  | '参考方式'
  | '商品名称'
  | '商品类目'
  | '图片引用'
  | '场景'
  | '已保存路径'
  | '成功张数'
  | '未受理原因'
  | '格式'
  | '模型'
  | '模式'
  | '母图尺寸'
  | '母图清晰度'
  | '比例'
  | '清晰度'
  | '生成状态'
  | '线路'
  | '结果序号'
  | '自动保存'
  | '裁切提示'
  | '规则'
  | '计费展示'
  | '输出比例'
  | '风格模板';

export type TaskDetails = Readonly<Partial<Record<TaskDetail, string>>>;

/** One piece of generation work in the store of the account that started it. Whoever reads the list shares its records. */
export interface StoredGenerationTask {
  /** The client request id; members of a set append a hyphen and their number. */
  readonly id: string;
  readonly businessMode: BusinessMode;
  /** Display name of the workspace. */
  readonly workspace: string;
  readonly page?: string;
  readonly title?: string;
  /** How many outputs were asked for, as decimal text. */
  readonly outputCount?: string;
  /** `task-states.ts` says what it means. */
  readonly status?: TaskStatus;
  readonly progress?: number;
  readonly message?: string;
  readonly operator?: string;
  readonly outputDir?: string;
  /** Whoever saves the results goes by this: the page, a later start of the program, or the seller once more. */
  readonly saveAs?: SaveAs;
  readonly createdAt?: string;
  readonly updatedAt?: string;
  /** When its request left, which may be long after the record was written. Earlier versions don't tell. */
  readonly leftAt?: string;
  /** When the service first said that it is done without naming any result: they may come later. */
  readonly resultsLateSince?: string;
  /** The service's id, once it accepted the work. */
  readonly taskId?: string;
  readonly estimatedPoints?: string | number;
  readonly chargedPoints?: string | number;
  readonly resultImages?: readonly string[];
  /** Position of this record's image within a task with several outputs. */
  readonly resultIndex?: number;
  readonly details?: TaskDetails;
  readonly runtimeLogs?: readonly RuntimeStep[];
  readonly storageAccountScope?: string;
  readonly ownerKey?: string;
  readonly regenerateRequest?: RegenerateRequest;
  readonly selectedClientModel?: string;
  readonly clientResultFlow?: 'collage_then_client_slice' | 'direct_multi_output' | 'single_output';
  /** Pixels asked of the service, such as 2048x2048. */
  readonly targetOutputSize?: string;
  readonly generationRoute?: 'v2';
  readonly generationSubmissionState?: GenerationSubmissionState;
  readonly generationQueryPath?: string;
  /** Of what has failed, or seems to have got lost: the later request for the same, once that had left. */
  readonly madeGoodBy?: string;
  /**
   * Of results that could not be saved: their download has failed, which says nothing against their folder. Earlier versions
   * don't tell.
   */
  readonly isUnfetched?: boolean;
  /** Shared by the records of one quoted batch or set. */
  readonly generationBatchId?: string;
  readonly generationTerminalReceipt?: Record<string, unknown>;
  /** Addresses as the service returned them: saving can be repeated without generating again. */
  readonly generationOriginalResultImages?: readonly string[];
  readonly generationOutputs?: readonly unknown[];
  /** Indexes of the outputs that completed. */
  readonly generationResultIndexes?: readonly number[];
  /** The cut images, or the saved paths once they are saved. */
  readonly generationPreparedResultImages?: readonly string[];
}
