import type { VideoToolJob } from './tool-jobs.ts';

export const videoToolTabs = [
  { key: 'enhance', label: '视频高清', tools: ['enhance_fast', 'enhance_standard'] },
  { key: 'erase', label: '去除字幕', tools: ['erase_standard', 'erase_refined'] },
  { key: 'voice', label: '人声分离', tools: ['separate_voice'] },
] as const;

/** After that the service no longer holds the video that it has read. */
export const videoToolPreparationMaxAgeMs = 1_200 * 60_000;

export interface VideoToolsState {
  capabilities: unknown;
  preparation: VideoToolJob | null;
  /** Shown beside its name. */
  file: File | null;
  fileName: string;
  uploading: boolean;
  reading: boolean;
  canRead: boolean;
  submitting: boolean;
  loadingHistory: boolean;
  /** The service's list has come. */
  isListed: boolean;
  /** Why the list couldn't be read the last time. */
  listFailure: string;
  nextCursor: number | undefined;
  cards: readonly VideoToolJob[];
}

export const initialVideoToolsState: VideoToolsState = {
  capabilities: null,
  preparation: null,
  file: null,
  fileName: '',
  uploading: false,
  reading: false,
  canRead: false,
  submitting: false,
  loadingHistory: false,
  isListed: false,
  listFailure: '',
  nextCursor: undefined,
  cards: [],
};
