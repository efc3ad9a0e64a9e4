import { recordOrEmpty } from '../core/base/reply-readers.ts';
import type { VideoToolJob } from './tool-jobs.ts';
import { videoToolTabs } from './tools.ts';

export type ToolKey = (typeof videoToolTabs)[number]['tools'][number];

interface ToolChoice {
  tool: ToolKey;
  resolution: string;
}

/** How the tools of a tab differ. */
export const toolLabels: Record<ToolKey, string> = {
  enhance_fast: '快速',
  enhance_standard: '标准',
  erase_standard: '标准',
  erase_refined: '精细',
  separate_voice: '',
};

/** What sharpened videos can have. Quotes that name others bring them along. */
const usualResolutions = ['1080p', '2k', '4k'];

export const tabOf = (tool: string) => videoToolTabs.find(({ tools }) => tools.some((one) => one === tool));

/** The choice with which a tool opens. */
export function choiceFor(tool: ToolKey): ToolChoice {
  return { tool, resolution: tool.startsWith('enhance') ? '1080p' : 'source' };
}

/** Whether the service has the tool. Until it says otherwise, it has all of them. */
export function isOffered(capabilities: unknown, tool: ToolKey): boolean {
  const { tools } = recordOrEmpty(capabilities);
  return !Array.isArray(tools) || tools.some((offered) => recordOrEmpty(offered).tool === tool);
}

/** The resolutions between which the seller chooses; none where the video keeps its own. */
export function resolutionsFor(tool: ToolKey, preparation: VideoToolJob | null): string[] {
  if (!tool.startsWith('enhance')) return [];
  const quoted = preparation?.quotes.filter((quote) => quote.tool === tool).map(({ resolution }) => resolution) ?? [];
  return quoted.length > 0 ? quoted : usualResolutions;
}
