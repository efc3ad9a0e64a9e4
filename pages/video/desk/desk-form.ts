import { type DirectorRequest, defaultDirectorRequest } from '../director-request.ts';
import { type Material, materialSignature, materialsOfScript } from '../materials/material.ts';

export const deskRatios = ['21:9', '16:9', '4:3', '3:4', '1:1', '9:16'];
export const deskResolutions = ['480p', '720p', '1080p'];
export const [shortestScript, longestScript] = [4, 60];
export const mostDeskPictures = 9;

/** What scripts are written from. */
export interface DeskForm {
  prompt: string;
  pictures: readonly Material[];
  durationSeconds: number;
  aspectRatio: string;
  resolution: string;
  generateAudio: boolean;
}

/** The form as it opens. What the desk doesn't offer gives way to its own settings. */
export function openingForm(request: DirectorRequest): DeskForm {
  const {
    durationSeconds: seconds,
    aspectRatio,
    resolution = '',
    initialGenerateAudio: generateAudio = true,
  } = request;
  const offersLength = Number.isInteger(seconds) && seconds >= shortestScript && seconds <= longestScript;
  return {
    prompt: request.initialPrompt,
    pictures: materialsOfScript(request.initialImageRefs),
    durationSeconds: offersLength ? seconds : defaultDirectorRequest.durationSeconds,
    aspectRatio: deskRatios.includes(aspectRatio) ? aspectRatio : defaultDirectorRequest.aspectRatio,
    resolution: deskResolutions.find((offered) => offered === resolution.toLowerCase()) ?? '720p',
    generateAudio,
  };
}

/** Whether he has written a text or brought pictures since it opened. */
export const holdsMore = ({ prompt, pictures }: DeskForm, opened: DeskForm): boolean =>
  (prompt.trim() !== '' && prompt !== opened.prompt) || pictures.some((one) => !opened.pictures.includes(one));

/** What the script calls the picture at that place. */
export const pictureName = (index: number) => `商品图${index + 1}`;

/**
 * What he has to know before he applies a script: it takes its own pictures along, and the desk may show the next product's
 * by now.
 */
export function pictureWarning(shown: readonly Material[], ofScript: readonly Material[]): string {
  const [here, there] = [shown, ofScript].map((pictures) => pictures.map(materialSignature).sort().join('\n'));
  if (here === there) return '';
  return ofScript.length > 0 ? '所选脚本用的是生成时的参考图，不是这里的' : '所选脚本没有参考图，应用时不会带上这里的';
}
