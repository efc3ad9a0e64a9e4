import type { ReactNode } from 'react';
import type { Choices } from '../../ui/index.ts';
import type { ComposerImage, ExternalImageRef } from './composer-image.ts';

interface Parameters {
  model: string;
  ratio: string;
  resolution: string;
  format: string;
  count: number;
}

type ParameterName = keyof Parameters;

/** What the page gets when the seller submits. */
export interface ComposerSubmission extends Parameters {
  prompt: string;
  prompt_text: string;
  image_refs: Omit<ComposerImage, 'file'>[];
  params: Omit<Parameters, 'model'>;
}

export interface ParameterProps extends Partial<Parameters> {
  parameterLabels?: Partial<Record<ParameterName, string>>;
  modelOptions?: Choices<string>;
  ratioOptions?: Choices<string>;
  resolutionOptions?: Choices<string>;
  formatOptions?: Choices<string>;
  countOptions?: Choices<string>;
  /** The service hasn't said yet which models there are. */
  modelsBeingRead?: boolean;
  onModelChange?: (model: string) => void;
  onRatioChange?: (ratio: string) => void;
  onResolutionChange?: (resolution: string) => void;
  onFormatChange?: (format: string) => void;
  onCountChange?: (count: number) => void;
  showModelControl?: boolean;
  showRatioControl?: boolean;
  showFormatControl?: boolean;
  showCountControl?: boolean;
}

/** Without a value from the page the composer keeps prompt and images itself. */
export interface ContentProps {
  promptValue?: string;
  onPromptChange?: (prompt: string) => void;
  imagesValue?: ComposerImage[];
  onImagesChange?: (images: ComposerImage[]) => void;
  /** Images that the page shows elsewhere: they can be cited here, but not removed. */
  externalImageRefs?: readonly ExternalImageRef[];
}

export interface MultimodalImageComposerProps extends ParameterProps, ContentProps {
  /** Names the large editor of the canvas. */
  title?: string;
  submitLabel?: string;
  uploadLabel?: string;
  uploadNote?: string;
  uploadCardTitle?: string;
  promptPlaceholder?: string;
  showImageUpload?: boolean;
  showPromptImageCount?: boolean;
  showEstimatedPoints?: boolean;
  promptReadOnly?: boolean;
  /** Takes the place of the whole prompt area. */
  promptSlot?: ReactNode;
  compactPrompt?: boolean;
  maxImages?: number;
  acceptedImageTypes?: readonly string[];
  imageReorderable?: boolean;
  defaultImageRole?: string;
  /** The role of a new image, from its place and the images before it. */
  imageRoleForIndex?: (index: number, before: readonly ComposerImage[]) => string | undefined;
  /** The images come first, on a card of their own, from the computer or the asset library. */
  uploadFirst?: boolean;
  disabled?: boolean;
  submitDisabled?: boolean;
  loading?: boolean;
  error?: string;
  estimatedPointsLabel?: string;
  hasExternalPrompt?: boolean;
  hasExternalImages?: boolean;
  beforeConfigurationSlot?: ReactNode;
  extraParameterSlot?: ReactNode;
  footerSlot?: ReactNode;
  toolbarActionSlot?: ReactNode;
  actionLayout?: 'inline' | 'separate';
  expansionVariant?: 'default' | 'canvas';
  onSubmit: (submission: ComposerSubmission, images: ComposerImage[]) => void;
  /** Given when a request is prepared already: submitting goes on with that one. */
  onContinuePreparedRequest?: () => void;
}
