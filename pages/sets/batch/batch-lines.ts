import type { BusinessMode } from '../../core/base/business-mode.ts';
import { batchFileKey } from '../../core/tasks/file-names.ts';
import type { TemplateRecord } from '../../forms/templates/template-record.ts';
import { workspaceLabelForTemplate } from '../../forms/templates/workspace-labels.ts';

export type BatchTaskType = 'detail' | 'video';
/** `normal`: all products share one set of scenes and models. `exact`: each has its own. */
export type MatchMode = 'normal' | 'exact';

export interface ProductMaterials {
  sceneFiles: readonly File[];
  modelFiles: readonly File[];
}

/** The pictures that the seller has brought. They are never saved. */
export interface BatchMaterials extends ProductMaterials {
  /** For films these are the pictures that they begin with. */
  productFiles: readonly File[];
  /** By product: its own scenes and models. */
  bindings: Readonly<Record<string, ProductMaterials>>;
}

/** One paid request of a batch: a product with a template, or the script of a film. */
export interface BatchLine extends ProductMaterials {
  name: string;
  file: File;
  /** Tells its photo from others of the same name. */
  photo?: string | undefined;
  ruleText: string;
  template?: TemplateRecord;
  script?: string;
}

const noMaterials: ProductMaterials = { sceneFiles: [], modelFiles: [] };
export const noBatchMaterials: BatchMaterials = { ...noMaterials, productFiles: [], bindings: {} };

/** Stands in the records of a batch, by which it is found again. */
export const batchLabel = (taskType: BatchTaskType, businessMode: BusinessMode): string =>
  workspaceLabelForTemplate(taskType, businessMode);

export const materialWord = (taskType: BatchTaskType): string => (taskType === 'video' ? '参考图' : '商品');

/** Holds the place, so a product that moves loses its own scenes and models. */
export const productKey = (file: File, index: number): string => batchFileKey(file, String(index));

export function withProducts(materials: BatchMaterials, productFiles: readonly File[]): BatchMaterials {
  const keys = productFiles.map(productKey);
  const bindings = Object.fromEntries(keys.map((key) => [key, materials.bindings[key] ?? noMaterials]));
  return { ...materials, productFiles, bindings };
}

export function materialsOfProduct(
  { productFiles, bindings, sceneFiles, modelFiles }: BatchMaterials,
  matchMode: MatchMode,
  index: number,
): ProductMaterials {
  const file = productFiles[index];
  if (matchMode === 'normal') return { sceneFiles, modelFiles };
  return (file && bindings[productKey(file, index)]) || noMaterials;
}

export const twoDigits = (number: number): string => String(number).padStart(2, '0');

export const productName = (file: File, index: number): string =>
  file.name || `${materialWord('detail')} ${twoDigits(index + 1)}`;

/** Product by product, and for each of them template by template. */
export function detailLines(
  materials: BatchMaterials,
  matchMode: MatchMode,
  templates: readonly TemplateRecord[],
): BatchLine[] {
  return materials.productFiles.flatMap((file, index) => {
    const line = { name: productName(file, index), file, ...materialsOfProduct(materials, matchMode, index) };
    if (templates.length === 0) return { ...line, ruleText: '内置规则' };
    return templates.map((template) => ({ ...line, template, ruleText: template.name }));
  });
}

/** What the table shows of a line besides its state. */
export const tableLine = ({ file, name, ruleText, sceneFiles, modelFiles }: BatchLine, id: string) => ({
  ...{ id, name, ruleText, sceneFiles, modelFiles },
  productFile: file,
});
