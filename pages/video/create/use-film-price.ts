import type { BusinessMode } from '../../core/base/business-mode.ts';
import type { Fields } from '../../core/base/read-first.ts';
import { decimalPointsProduct } from '../../core/contracts/decimal-points.ts';
import type { FilmSettings } from '../../forms/film-settings.ts';
import { useFeaturePermissions } from '../../forms/use-feature-permissions.ts';
import { useServerQuoteEstimate } from '../../forms/use-server-quote-estimate.ts';
import type { WorkspacePageProps } from '../../forms/workspace-page.ts';
import { atPress } from '../models/at-press.ts';
import type { VideoModel } from '../models/video-model.ts';
import { noneLeft, settingsOf, type VideoDraft } from './video-draft.ts';

/** What the film will cost: as the service quotes it where it does, else by the second. */
export function useFilmPrice(
  { apiClient, businessMode, active }: Pick<WorkspacePageProps, 'apiClient' | 'businessMode' | 'active'>,
  model: VideoModel | undefined,
  draft: VideoDraft,
): { label: string; points: string; isStillRight: () => Promise<boolean> } {
  const permissions = useFeaturePermissions(apiClient, active);
  const settings = model && settingsOf(model, draft);
  const request =
    settings && quoteRequest(model, settings, { prompt: draft.prompt.trim(), business_mode: businessMode });
  // The older route knows no price for the models of the newer one, whose order brings a quote of its own.
  const quotedModel = model && model.family !== 'h3' ? model.id : '';
  const quote = useServerQuoteEstimate(apiClient, permissions, 'video', quotedModel, request ?? []);
  const points = (settings && decimalPointsProduct(model.pointsPerSecond ?? Number.NaN, settings.duration)) ?? '';
  const label = quote.enabled ? quote.label : points && `预计消耗 ${points} 点`;
  /** As far as the service quotes it. A price by the second stands in what it says of the model. */
  const isStillRight = () => atPress(quote.isStillRight).catch(() => true);
  return { label, points, isStillRight };
}

/** Without materials, which cost nothing and aren't uploaded yet. */
function quoteRequest(
  { id: model }: VideoModel,
  { duration, ratio, resolution, ...others }: FilmSettings,
  own: { prompt: string; business_mode: BusinessMode },
): Fields[] {
  noneLeft(others);
  if (!own.prompt) return [];
  return [{ ...own, model, workspace: 'video', output_count: 1, duration, aspect_ratio: ratio, resolution }];
}
