/** What is made of each product, in the order in which it is always named. */
export const packageStepOrder = ['main_images', 'white_bg', 'detail_images', 'sku_images'] as const;

export type PackageStep = (typeof packageStepOrder)[number];

interface StepNames {
  /** On the page. */
  label: string;
  /** Below the product's folder, and in the titles of its tasks. */
  folder: string;
  /** In the report: of the step, and of its number of files. */
  report: string;
  count: string;
  /** The ledger of its requests on the newer road, and what the service calls this work. */
  workspace: string;
  capability: string;
}

const names = (
  label: string,
  folder: string,
  report: string,
  count: string,
  workspace: string,
  capability = workspace,
) => ({ label, folder, report, count, workspace, capability }) satisfies StepNames;

export const packageSteps: Readonly<Record<PackageStep, StepNames>> = {
  main_images: names('主图', '主图', '主图生成', '主图', 'product_main'),
  white_bg: names('白底图', '白底图', '白底图生成', '白底图', 'white_bg'),
  detail_images: names('详情页', '详情页', '详情页生成', '详情页', 'detail'),
  sku_images: names('SKU 图片', 'SKU图片', 'SKU 图片', 'SKU 图', 'image', 'sku_image'),
};

/** One value for each step. */
export function byStep<Value>(make: (step: PackageStep) => Value): Record<PackageStep, Value> {
  return Object.fromEntries(packageStepOrder.map((step) => [step, make(step)])) as Record<PackageStep, Value>;
}

/** Where the pictures of a step lie. */
export const stepFolder = (productFolder: string, step: PackageStep): string =>
  `${productFolder.replace(/[\\/]+$/, '')}/${packageSteps[step].folder}`;

/** The other way round; '' when its pictures lie elsewhere alone. */
export const productFolderOf = (step: PackageStep, outputDir = ''): string =>
  new RegExp(`^(.+)[\\\\/]${packageSteps[step].folder}$`).exec(outputDir)?.[1] ?? '';

/** What became of a step of one product. The fields are written to its report in this order. */
export interface PackageStepRecord {
  type: PackageStep;
  folder: string;
  status: 'pending' | 'running' | 'success' | 'failed' | 'skipped';
  started_at: string;
  finished_at: string;
  task_ids: readonly string[];
  /** Full paths of the saved pictures. */
  files: readonly string[];
  points_estimated: number | null;
  points_actual: number | null;
  error: string;
  sku_quantities?: readonly number[];
  template_id?: string;
  reference_mode?: string;
  reference_image_count?: number;
  aspect_ratio?: string;
  size_tier?: string;
}

export function newPackageStep(type: PackageStep): PackageStepRecord {
  return {
    type,
    folder: packageSteps[type].folder,
    status: 'pending',
    started_at: '',
    finished_at: '',
    task_ids: [],
    files: [],
    points_estimated: null,
    points_actual: null,
    error: '',
  };
}
