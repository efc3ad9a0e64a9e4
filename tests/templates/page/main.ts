import '../../../pages/main.tsx';
import { createApiClient } from '../../../pages/core/api/client/create-client.ts';
import type { BusinessMode } from '../../../pages/core/base/business-mode.ts';
import { saveCurrentFormAsTemplate } from '../../../pages/forms/templates/template-actions.ts';

declare global {
  interface Window {
    saveTemplate(accessToken: string, name: string, prompt: string, businessMode?: BusinessMode): Promise<string>;
  }
}

/** The whole program, and the one thing that none of its screens does yet: saving a form as a template. */
window.saveTemplate = (accessToken, name, prompt, businessMode = 'domestic') => {
  const field = document.querySelector('body > textarea') as HTMLTextAreaElement;
  field.value = prompt;
  field.focus();
  return saveCurrentFormAsTemplate(createApiClient({ accessToken }), 'product', businessMode, name);
};
