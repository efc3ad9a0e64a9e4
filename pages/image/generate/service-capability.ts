import { errorMessage } from '../../core/base/error-message.ts';
import {
  type GenerationV2ResolutionOption,
  generationV2ImagePriceLabel,
  generationV2ImageResolutionOptions,
  requireGenerationV2ImageSelection,
} from '../../core/contracts/generation-v2/capabilities/options.ts';
import {
  type GenerationV2Capabilities,
  requireGenerationV2Capability,
} from '../../core/contracts/generation-v2/capabilities/views.ts';
import type { TierCapability } from '../../forms/fields/tier-and-ratio.ts';
import { closedCapability, type ImageWorkBase } from './image-work-base.ts';

const workflow = 'poster';

/** What the service offers of the 3.5 model at the moment. */
export function createServiceCapability({ apiClient, view, isWanted }: ImageWorkBase) {
  let lastRequest = 0;

  /** Reads it anew, shows it and gives the document; throws the reason while the model is closed. */
  async function refresh(): Promise<GenerationV2Capabilities> {
    const request = ++lastRequest;
    const show = (capability: TierCapability) => {
      if (isWanted() && request === lastRequest) view.setState({ capability });
    };
    let resolutionOptions: GenerationV2ResolutionOption[] = [];
    try {
      const document = await apiClient.getGenerationV2Capabilities();
      resolutionOptions = generationV2ImageResolutionOptions(document, workflow);
      requireGenerationV2Capability(document, 'image_gpt_2_5', workflow);
      show({ available: true, message: generationV2ImagePriceLabel(document, workflow), resolutionOptions });
      return document;
    } catch (error) {
      show({ ...closedCapability(errorMessage(error, '服务端能力暂不可用')), resolutionOptions });
      throw error;
    }
  }

  return {
    refresh,

    /** Throws unless the service offers the ratio at the tier with exactly this pixel size. */
    async requireSelection(selection: { resolution: string; ratio: string; aspectRatio: string }): Promise<void> {
      const { resolution, ratio, aspectRatio } = selection;
      const document = await refresh();
      requireGenerationV2ImageSelection(document, workflow, { resolution, aspect_ratio: ratio, aspectRatio });
    },
  };
}

export type ServiceCapability = ReturnType<typeof createServiceCapability>;
