/*
 * Checks how folder names are cut and what the two reports of a product say. Names go through the
 * folder functions with one fixed time; then hand-made step records go through packageManifest,
 * and its result through packageReportText. The reports are compared as whole texts and key lists,
 * so a moved key or line fails here even when the values are right.
 */
import { expect, test } from 'vitest';
import { localIsoTime, packageFolderName, safeProductFolderName } from './folder-names.ts';
import { packageManifest, packageReportText } from './package-report.ts';
import { newPackageStep } from './package-steps.ts';

/**
 * Months count from zero, so 2 is March. The time is local, which is why the offset of created_at
 * is matched only as a pattern further down.
 */
const time = new Date(2026, 2, 5, 14, 7, 9);

test.each([
  ['a:b?c', 'a b c'],
  [' 墨绿\n保温杯  500ml ', '墨绿 保温杯 500ml'],
  ['???', '未命名商品'],
  ['杯'.repeat(70), '杯'.repeat(60)],
])('%j becomes the folder %s', (name, folder) => {
  expect(safeProductFolderName(name)).toBe(folder);
});

test('a long name gives way to what tells two products apart', () => {
  const name = '杯'.repeat(70);
  expect(packageFolderName('杯子', time)).toBe('杯子_20260305_140709');
  // The date takes 16 characters and the ending 11 or 12, so 53 or 52 of the 70 characters stay
  // within the limit of 80.
  const folders = ['_1a2b3c4d_9', '_1a2b3c4d_10'].map((ending) => packageFolderName(name, time, ending));
  expect(folders.map((folder) => folder.length)).toEqual([80, 80]);
  expect(folders[1]).toMatch(/^杯+_20260305_140709_1a2b3c4d_10$/);
});

const reported = {
  workflowId: 'w',
  productName: '保温杯',
  createdAt: localIsoTime(time),
  outputDir: 'D:\\素材\\保温杯',
  selectedSteps: ['sku_images', 'main_images', 'white_bg'] as const,
  productImages: ['IMG_1.jpg'],
};

test('the report has its keys and lines in their order', () => {
  // The steps were chosen with sku_images first, yet the manifest lists them in the order of
  // packageStepOrder. The detail folder is named without having been chosen.
  const manifest = packageManifest(reported, [
    { ...newPackageStep('main_images'), status: 'success', files: ['1.png', '2.png'] },
    { ...newPackageStep('white_bg'), status: 'failed', error: '点数不足' },
    { ...newPackageStep('sku_images'), status: 'running' },
  ]);
  expect(Object.keys(manifest).join()).toBe(
    'workflow_id,product_name,created_at,output_dir,folders,selected_steps,source_files,steps,summary',
  );
  expect(Object.keys(manifest.steps[0] ?? {}).join()).toBe(
    'type,folder,status,started_at,finished_at,task_ids,files,points_estimated,points_actual,error',
  );
  expect(manifest.created_at).toMatch(/^2026-03-05T14:07:09[+-]\d\d:\d\d$/);
  expect([manifest.selected_steps, Object.values(manifest.folders)]).toEqual([
    ['main_images', 'white_bg', 'sku_images'],
    ['主图', '白底图', '详情页', 'SKU图片'],
  ]);
  expect(packageReportText(manifest)).toBe(`Pelorin一键商品素材包报告

商品名称：保温杯
创建时间：2026-03-05 14:07:09
输出目录：D:\\素材\\保温杯

执行结果：
[成功] 主图生成：2 张
[失败] 白底图生成：点数不足
[未完成] SKU 图片：写入报告时仍在生成，以文件夹内图片为准

文件统计：
主图：2 张
白底图：0 张
详情页：0 张
SKU 图：0 张

失败信息：
白底图生成：点数不足
`);
});

test.each([
  [['success', 'success'], 'success'],
  [['success', 'failed'], 'partial_failed'],
  [['failed', 'failed'], 'partial_failed'],
  [['success', 'running'], 'partial_failed'],
] as const)('%o makes a package %s', (states, summary) => {
  const steps = states.map((status) => ({ ...newPackageStep('main_images'), status }));
  expect(packageManifest(reported, steps).summary.status).toBe(summary);
});
