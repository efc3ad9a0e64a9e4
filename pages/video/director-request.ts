import type { ScriptPicture } from '../forms/workspace-page.ts';

/** What another page brings when it opens the desk. */
export interface DirectorRequest {
  initialPrompt: string;
  initialImageRefs: readonly ScriptPicture[];
  durationSeconds: number;
  aspectRatio: string;
  resolution?: string;
  initialGenerateAudio?: boolean;
}

/** What the director desk starts from when no other page asks for a script. */
export const defaultDirectorRequest: DirectorRequest = {
  initialPrompt: '',
  initialImageRefs: [],
  durationSeconds: 15,
  aspectRatio: '9:16',
};
