/*
 * Turns the step records of one product into the two files of its folder, package.json and
 * report.txt. The manifest is made first, and the text is written from the manifest alone, so both
 * tell the same. Chosen steps, folders and file counts follow packageStepOrder, while the result
 * lines keep the order of the records handed in. Nothing is written to disk here:
 * packageReportFiles returns names and contents.
 */
import { type PackageStep, type PackageStepRecord, packageStepOrder, packageSteps } from './package-steps.ts';

export interface ReportedPackage {
  workflowId: string;
  productName: string;
  createdAt: string;
  /** The product's folder. */
  outputDir: string;
  selectedSteps: readonly PackageStep[];
  /** Names of the product's photos. */
  productImages?: readonly string[];
}

/** What `package.json` holds, in the order in which it is written. */
export function packageManifest(reported: ReportedPackage, steps: readonly PackageStepRecord[]) {
  const { workflowId, productName, createdAt, outputDir, selectedSteps, productImages = [] } = reported;
  // The SKU folder is named only when the step was chosen and one of its records wasn't skipped.
  // The other three folders are listed even for steps that weren't chosen.
  const hasSkuImages =
    selectedSteps.includes('sku_images') &&
    steps.some(({ type, status }) => type === 'sku_images' && status !== 'skipped');
  const folders = packageStepOrder
    .filter((step) => step !== 'sku_images' || hasSkuImages)
    .map((step) => [step, packageSteps[step].folder]);
  // JSON.stringify keeps the order of these keys, so moving one changes the file.
  return {
    workflow_id: workflowId,
    product_name: productName,
    created_at: createdAt,
    output_dir: outputDir,
    folders: Object.fromEntries(folders) as Record<string, string>,
    selected_steps: packageStepOrder.filter((step) => selectedSteps.includes(step)),
    source_files: { product_images: productImages, sku_images: [] },
    steps,
    summary: packageSummary(steps),
  };
}

export type PackageManifest = ReturnType<typeof packageManifest>;

/** A step that still waits for its pictures keeps the package from being a success, too. */
function packageSummary(steps: readonly PackageStepRecord[]) {
  const count = (...states: PackageStepRecord['status'][]) =>
    steps.filter(({ status }) => states.includes(status)).length;
  // Skipped steps count as done: one success and one skipped of two steps make 2 === 2, a success.
  // One still running makes 1 of 2, so partial_failed. An empty list gives 0 === 0 and is a
  // success.
  return {
    status: count('success', 'skipped') === steps.length ? 'success' : 'partial_failed',
    total_files: steps.reduce((sum, { files }) => sum + files.length, 0),
    success_steps: count('success'),
    failed_steps: count('failed'),
    skipped_steps: count('skipped'),
  };
}

/** What `report.txt` says. */
export function packageReportText(manifest: PackageManifest): string {
  const { product_name: name, created_at: createdAt, output_dir: folder, steps } = manifest;
  const failed = steps.filter(({ status }) => status === 'failed');
  // The first record of a step speaks for it, and a step without a record counts 0 files, so all
  // four lines appear in the text.
  const fileCount = (step: PackageStep) => steps.find(({ type }) => type === step)?.files.length ?? 0;
  // Of '2026-03-05T14:07:09+08:00' the first 19 characters stay, with a space for the T, so the
  // offset is gone. The empty last entry ends the text with a line break.
  return [
    'Pelorin一键商品素材包报告',
    '',
    `商品名称：${name}`,
    `创建时间：${createdAt.replace('T', ' ').slice(0, 19)}`,
    `输出目录：${folder}`,
    '',
    '执行结果：',
    ...steps.map(resultLine),
    '',
    '文件统计：',
    ...packageStepOrder.map((step) => `${packageSteps[step].count}：${fileCount(step)} 张`),
    '',
    '失败信息：',
    ...(failed.length > 0 ? failed.map(({ type, error }) => `${packageSteps[type].report}：${error}`) : ['无']),
    '',
  ].join('\n');
}

function resultLine({ type, status, files, error }: PackageStepRecord): string {
  // A new record has '' as its error, so the fallbacks below use || and not ??, which would let
  // the empty text through.
  const title = packageSteps[type].report;
  if (status === 'success') return `[成功] ${title}：${files.length} 张`;
  if (status === 'skipped') return `[跳过] ${title}：${error || '未执行'}`;
  if (status === 'failed') return `[失败] ${title}：${error || '生成失败'}`;
  // Nobody writes the report anew once the program was closed, and the pictures still come.
  return `[未完成] ${title}：写入报告时仍在生成，以文件夹内图片为准`;
}

/** Both files of a product's folder, as the host writes them. */
export function packageReportFiles(reported: ReportedPackage, steps: readonly PackageStepRecord[]) {
  const manifest = packageManifest(reported, steps);
  return {
    outputDir: reported.outputDir,
    files: [
      { relativePath: 'package.json', content: JSON.stringify(manifest, null, 2) },
      { relativePath: 'report.txt', content: packageReportText(manifest) },
    ],
  };
}
