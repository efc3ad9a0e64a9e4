import { useState } from 'react';
import type { BusinessMode } from '../../core/base/business-mode.ts';
import { useTemplateLibraryLocked } from '../../forms/templates/template-lock.ts';
import type { TemplateRecord } from '../../forms/templates/template-record.ts';
import { templatesForPage } from '../../forms/templates/template-store.ts';
import { useSavedTemplates } from '../../forms/templates/use-saved-templates.ts';
import type { BatchTaskType } from './batch-lines.ts';

const tickedAtFirst = 3;

/** The templates for a kind of batch, and which of them the seller wants. */
export function useTickedTemplates(businessMode: BusinessMode, taskType: BatchTaskType) {
  const templates = templatesForPage(taskType, businessMode, useSavedTemplates());
  const isLocked = useTemplateLibraryLocked();
  const [choices, setChoices] = useState<Partial<Record<BatchTaskType, readonly string[]>>>({});
  const chosen = choices[taskType];
  // The service gives a template another id; this one stays.
  const isTicked = ({ clientTemplateId: id }: TemplateRecord) => chosen?.includes(id) === true;
  const ticked = templates.filter(isTicked);
  const choose = (wanted: readonly TemplateRecord[]) =>
    setChoices({ ...choices, [taskType]: wanted.map(({ clientTemplateId }) => clientTemplateId) });

  // Each one costs points for every product, so an emptied choice stays empty.
  const isEmptied = chosen?.length === 0;
  if (ticked.length === 0 && templates.length > 0 && !isEmptied) choose(templates.slice(0, tickedAtFirst));

  return {
    templates,
    isLocked,
    /** None of a locked library. What was ticked is so again once it is open. */
    ticked: isLocked ? [] : ticked,
    tick: (template: TemplateRecord, isWanted: boolean) =>
      choose(templates.filter((one) => (one === template ? isWanted : isTicked(one)))),
  };
}

export type TickedTemplates = ReturnType<typeof useTickedTemplates>;
