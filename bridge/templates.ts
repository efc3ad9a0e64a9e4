import { operation } from './operation.ts';

/** The host keeps template records without looking into them; the pages know their fields. */
export type StoredTemplate = Record<string, unknown>;

export const templateOperations = {
  listTemplates: operation<[accountScope: string], StoredTemplate[]>('template-list'),
  saveTemplate: operation<[template: StoredTemplate, accountScope: string], StoredTemplate[]>('template-save'),
  replaceTemplates: operation<[templates: StoredTemplate[], accountScope: string], StoredTemplate[]>(
    'template-replace-all',
  ),
  deleteTemplate: operation<[id: string, accountScope: string], StoredTemplate[]>('template-delete'),
};
