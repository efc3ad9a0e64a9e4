import { operation } from './operation.ts';

/** The host keeps template records without looking into them; the pages know their fields. */
export type StoredTemplate = Record<string, unknown>;

export const templateOperations = {
  listTemplates: operation<[accountScope: string], StoredTemplate[]>('list-templates'),
  saveTemplate: operation<[template: StoredTemplate, accountScope: string], StoredTemplate[]>('save-template'),
  replaceTemplates: operation<[templates: StoredTemplate[], accountScope: string], StoredTemplate[]>(
    'replace-templates',
  ),
  deleteTemplate: operation<[id: string, accountScope: string], StoredTemplate[]>('delete-template'),
};
