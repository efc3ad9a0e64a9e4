/*
 * Builds the request fields for one line of detail pages on the older image models. The values of
 * the line's template are normalized once more wherever they are needed: for the prompt, for the
 * cutting of the sheet and for the params. The builder joins these with the uploaded addresses and
 * with what the whole batch has in common. It sends nothing and changes nothing, so the same line
 * and frame give the same fields.
 */
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { type FormParams, productPromptModeFromParams } from '../../core/base/form-values.ts';
import type { Fields } from '../../core/base/read-first.ts';
import type { SliceSpec } from '../../core/base/stored-generation-task.ts';
import { fileBaseName } from '../../core/tasks/file-names.ts';
import { requestSizeForImageModel } from '../../core/tasks/slicing/output-sizes.ts';
import { legacySliceSpec } from '../../core/tasks/slicing/slice-spec.ts';
import { normalizeTemplatePayloadForForm } from '../../forms/templates/payload-aliases.ts';
import type { TemplateRecord } from '../../forms/templates/template-record.ts';
import type { BatchLine, MatchMode } from './batch-lines.ts';
import { detailCount } from './batch-settings.ts';
import { templatePromptChunks } from './template-prompts.ts';

/** What all lines of a batch say of themselves. */
export interface RequestFrame {
  /**
   * Becomes client_request_id of the request.
   */
  id: string;
  businessMode: BusinessMode;
  imageModel: string;
  /** The ticked ones. */
  templates: readonly TemplateRecord[];
}

/**
 * Addresses of pictures that are already uploaded, kept apart by role because the params list them
 * by role too.
 */
interface DetailAddresses {
  product: string;
  models: readonly string[];
  scenes: readonly string[];
}

/**
 * Joined to the prompt only when the line has model pictures; without them it would speak of a
 * person who isn't there.
 */
const modelRule =
  '已上传模特图作为人物参考：请以模特图中的人物为主要人物参考，保持人物脸型、发型、五官气质、身形比例、姿态方向和穿搭呈现，不要随机更换模特；商品细节仍以商品图为准，场景仅按场景图参考。';

/**
 * A line without a template gives an empty object, so the prompt chunks and the slice spec are
 * then worked out from no values at all.
 */
const valuesOf = ({ template }: BatchLine): FormParams =>
  template ? normalizeTemplatePayloadForForm('detail', template.payload) : {};

export const promptChunks = (line: BatchLine): string[] => templatePromptChunks(valuesOf(line));

/** How the sheet of a line is cut into its pages. */
export const sliceOfLine = (line: BatchLine): SliceSpec => legacySliceSpec('detail', valuesOf(line));

/** The older models make a sheet of detail pages for one product and one template. */
export function detailRequest(
  line: BatchLine,
  { matchMode, addresses, ...frame }: RequestFrame & { matchMode: MatchMode; addresses: DetailAddresses },
): Fields {
  // matchMode and addresses are taken off in the signature; the rest, frame, still holds the
  // ticked templates for the params below.
  const { id, businessMode, imageModel } = frame;
  const { product, models, scenes } = addresses;
  const { rows, cols, tileRatio } = sliceOfLine(line);
  // The pixel size depends on the model as well as on the grid, so the same template can ask for
  // different sizes.
  const size = requestSizeForImageModel(imageModel, sliceOfLine(line), tileRatio);
  const chunks = promptChunks(line);
  // Chunks A and B with a model picture give A, a blank line, B, and the rule on the next line. An
  // empty part is filtered out and leaves no stray line break.
  const prompt = [chunks.join('\n\n'), models.length > 0 ? modelRule : ''].filter(Boolean).join('\n');
  // One sheet is ordered, hence output_count 1, while the params name the number of pages cut from
  // it. The template's values are spread first in the params, so the keys written after them win
  // where names meet.
  return {
    model: imageModel,
    business_mode: businessMode,
    workspace: 'detail',
    output_count: 1,
    client_request_id: id,
    urls: [product, ...models, ...scenes],
    size,
    resolution: size,
    aspectRatio: tileRatio,
    ...(imageModel === 'image_gpt' && { quality: 'high' }),
    prompt,
    user_requirements: prompt,
    params: {
      ...valuesOf(line),
      ...tickedTemplates(frame),
      ...activeTemplate(line, chunks),
      resolution: size,
      output_resolution: size,
      display_output_count: String(detailCount),
      legacy_output_count: detailCount,
      server_output_count: 1,
      slice_rows: rows,
      slice_cols: cols,
      tile_ratio: tileRatio,
      single_output: false,
      client_result_flow: 'collage_then_client_slice',
      selected_client_model: imageModel,
      batch_task_type: 'detail',
      source_filename: line.file.name,
      product_folder_name: fileBaseName(line.name),
      match_mode: matchMode,
      ...(models.length > 0 && {
        model_reference_count: models.length,
        model_reference_mode: 'preserve_uploaded_model',
        model_reference_policy: 'preserve_person_appearance_and_pose',
        reference_priority: ['product', 'model', 'scene'],
      }),
      reference_roles: { product: [product], model: models, scene: scenes },
    },
  };
}

/**
 * Describes the whole selection of the batch and is the same for each of its lines; the template
 * of the single line is told by activeTemplate.
 */
export const tickedTemplates = ({ templates }: Pick<RequestFrame, 'templates'>): Fields => ({
  template_concurrency: 3,
  selected_template_count: templates.length,
  selected_template_ids: templates.map(({ id }) => id),
  selected_template_names: templates.map(({ name }) => name),
});

function activeTemplate(line: BatchLine, chunks: readonly string[]): Fields {
  const { template } = line;
  // Without a template the active_template keys are left out altogether, not sent empty.
  if (!template) return {};
  return {
    active_template_id: template.id,
    active_template_name: template.name,
    active_template_prompt_chunks: chunks,
    active_template_prompt_mode: productPromptModeFromParams(valuesOf(line)),
  };
}
