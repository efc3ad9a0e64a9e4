/** What the seller fills in. It lives as long as the page. */

export const scriptTypes = ['带货', '种草', '知识讲解', '品牌介绍', '直播预告', '售后说明'];
export const platforms = ['抖音', '小红书', '淘宝', '快手'];
export const builtInRatios = ['9:16', '1:1', '16:9'];
export const usualStyleId = 'clean_white';

export interface ScriptDraft {
  id: string;
  text: string;
  source: 'ai' | 'manual';
  createdAt: string;
}

/** An image that the service has. */
export interface UploadedImage {
  url: string;
  name: string;
}

/** Null: the field is empty. */
type TypedNumber = number | null;

export interface PresenterForm {
  script: string;
  /** Newest first. */
  drafts: readonly ScriptDraft[];
  /** The one that the service has put into the field, with the words that it has again once the field is empty. */
  written: Pick<ScriptDraft, 'id' | 'text'> | undefined;
  rewriteInstruction: string;
  productName: string;
  sellingPoints: string;
  scriptType: string;
  platform: string;
  seconds: TypedNumber;
  scriptCount: TypedNumber;
  productImage: UploadedImage | undefined;
  requirement: string;

  /** Choices of the seller. Those that the service doesn't offer give way to others (`choices.ts`). */
  voiceId: string;
  emotionId: string;
  speed: TypedNumber;
  volume: TypedNumber;

  portrait: UploadedImage | undefined;
  ratio: string;
  hasSubtitles: boolean;
  subtitleStyle: string;
  isAuthorized: boolean;
}

export const firstForm: PresenterForm = {
  script: '',
  drafts: [],
  written: undefined,
  rewriteInstruction: '更口语化，加强前三秒钩子',
  productName: '',
  sellingPoints: '',
  scriptType: '带货',
  platform: '抖音',
  seconds: 30,
  scriptCount: 1,
  productImage: undefined,
  requirement: '',
  voiceId: '',
  emotionId: '',
  speed: 1,
  volume: 1,
  portrait: undefined,
  ratio: '',
  hasSubtitles: true,
  subtitleStyle: '',
  isAuthorized: false,
};

const clamped = (value: number, [min, max]: readonly [number, number]) => Math.min(max, Math.max(min, value));

export const limits = { seconds: [5, 120], scriptCount: [1, 10], speed: [0.5, 2], volume: [0.2, 2] } as const;

/** The numbers as they are sent, whatever the fields still show. */
export function sentNumbers({ seconds, scriptCount, speed, volume }: PresenterForm) {
  return {
    seconds: seconds && seconds > 0 ? clamped(Math.round(seconds), limits.seconds) : 30,
    scriptCount: Math.ceil(clamped(scriptCount || 1, limits.scriptCount)),
    speed: clamped(speed || 1, limits.speed),
    volume: clamped(volume || 1, limits.volume),
  };
}

export const isServiceAddress = (address: string | undefined): boolean => /^https?:\/\//i.test(address?.trim() ?? '');
