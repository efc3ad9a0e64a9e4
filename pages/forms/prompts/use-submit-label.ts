import type { ApiClient } from '../../core/api/client/create-client.ts';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { estimatedPointsForPage, submitCostLabelForPage, submitLabelWithCost } from '../../core/tasks/cost-labels.ts';
import { useFeaturePermissions } from '../use-feature-permissions.ts';
import { useServerQuoteEstimate } from '../use-server-quote-estimate.ts';
import { legacyQuoteRequestForForm } from './legacy-quote-request.ts';
import { apiImageModel } from './model-choices.ts';

export interface PricedForm {
  apiClient: Pick<ApiClient, 'fetchFeaturePermissions' | 'quoteGeneration'>;
  loggedIn: boolean;
  page: string;
  businessMode: BusinessMode;
  imageModel: string;
  videoModel: string;
}

interface ChosenSize {
  ratio: string;
  resolution: string;
  duration: string;
  /** A page that doesn't know the fast variant has its price asked as the plain model. */
  quotedModel?: string;
}

/** The words on the main button: the service's price where it names one, else the page's own estimate. */
export function useSubmitLabel(
  { apiClient, loggedIn, page, businessMode, imageModel, videoModel }: PricedForm,
  { ratio, resolution, duration, quotedModel = imageModel }: ChosenSize,
): string {
  const isVideo = page === 'video';
  const permissions = useFeaturePermissions(apiClient, loggedIn);
  const quote = useServerQuoteEstimate(
    apiClient,
    permissions,
    isVideo ? 'video' : 'image',
    isVideo ? videoModel : apiImageModel(imageModel),
    [legacyQuoteRequestForForm(page, businessMode, quotedModel, videoModel, duration, resolution, ratio)],
  );
  const points = estimatedPointsForPage(page, videoModel, duration, resolution, imageModel);
  return submitLabelWithCost(
    '开始生成',
    quote.enabled ? quote.label : submitCostLabelForPage(page, points, imageModel),
  );
}
