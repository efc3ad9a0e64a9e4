/*
 * Gives a component the stored templates and keeps them in step with the template store. It first
 * renders what the store returns at once, then reads again when the refresh from disk succeeds,
 * and a change event on the window repeats both steps.
 */
import { useEffect, useState } from 'react';
import type { TemplateRecord } from './template-record.ts';
import { loadSavedTemplates, refreshTemplateCacheFromDisk, templateStoreChangeEvent } from './template-store.ts';

/** The templates of the account, the newest first, and each change of them. */
export function useSavedTemplates(): TemplateRecord[] {
  const [templates, setTemplates] = useState(loadSavedTemplates);

  useEffect(() => {
    // A refresh may end after the component is gone; its late read then does nothing.
    let isShown = true;
    const read = () => {
      if (isShown) setTemplates(loadSavedTemplates());
    };
    const readAll = () => {
      read();
      refreshTemplateCacheFromDisk().then(read, () => {});
    };
    readAll();
    window.addEventListener(templateStoreChangeEvent, readAll);
    return () => {
      isShown = false;
      window.removeEventListener(templateStoreChangeEvent, readAll);
    };
  }, []);

  return templates;
}
