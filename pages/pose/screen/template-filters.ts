/*
 * Decides which pose templates the library shows and whether the chosen ones can be confirmed.
 * Both functions work purely on what they are given. A confirmation reads the whole template list,
 * so filters that hide a chosen pose don't block it.
 */
import type { PoseTemplate } from '../assets/pose-condition.ts';
import type { poseFamilyLabels, poseViewFilters } from '../assets/pose-names.ts';

export const ageFilters = { all: '全部', adult: '成人', child: '儿童' } as const;
/**
 * Apart from 'all', the keys are compared directly with a template's subject, so they have to be
 * spelled like it.
 */
export const genderFilters = { all: '全部', woman: '女', man: '男' } as const;

export interface TemplateFilters {
  age: keyof typeof ageFilters;
  gender: keyof typeof genderFilters;
  view: keyof typeof poseViewFilters;
  family: keyof typeof poseFamilyLabels;
}

export const noFilters: TemplateFilters = { age: 'all', gender: 'all', view: 'all', family: 'all' };

/** The templates that pass, each with its place among all of them. */
export function visibleTemplates(
  templates: readonly PoseTemplate[],
  { age, gender, view, family }: TemplateFilters,
): { template: PoseTemplate; place: number }[] {
  // A template without the value passes 'all' and no other filter.
  const isAnyOr = (filter: string, value: string | undefined) => filter === 'all' || filter === value;
  const hasAge = ({ subject }: PoseTemplate) =>
    age === 'all' || (age === 'child' ? subject === 'child' : subject === 'woman' || subject === 'man');
  // Places are taken before filtering: if only the third template passes, its place is still 2.
  return templates
    .map((template, place) => ({ template, place }))
    .filter(
      ({ template }) =>
        isAnyOr(view, template.view) &&
        hasAge(template) &&
        (age === 'child' || isAnyOr(gender, template.subject)) &&
        isAnyOr(family, template.family),
    );
}

/** Why the chosen poses can't be applied; '' when they can. */
export function confirmBlocker(
  selectedKeys: readonly string[],
  templates: readonly PoseTemplate[],
  { isLoading, error }: { isLoading: boolean; error: string },
): string {
  const chosen = selectedKeys.filter((key) => key.startsWith('template:'));
  // Own pictures don't depend on the template list, so neither its failure nor its loading holds
  // them up.
  if (chosen.length === 0) return '';
  // Error and loading are asked first, because an incomplete list would make a valid pose look
  // withdrawn.
  if (error) return '姿势模板加载失败，请重试或移除模板后确认';
  if (isLoading) return '姿势模板正在刷新，请稍候确认';
  const known = new Set(templates.map(({ templateId }) => `template:${templateId}`));
  return chosen.every((key) => known.has(key)) ? '' : '所选姿势已下线，请移除后重新选择';
}
