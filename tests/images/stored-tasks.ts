import type { Page } from 'playwright';

/** As if the computer had been off for an hour. */
export const letTasksAge = (page: Page) =>
  page.evaluate(() => {
    for (const [key, text] of Object.entries(localStorage)) {
      if (!key.startsWith('plrn.generation.tasks')) continue;
      const tasks: { updatedAt: string }[] = JSON.parse(text);
      const updatedAt = new Date(Date.now() - 3_600_000).toISOString();
      localStorage.setItem(key, JSON.stringify(tasks.map((task) => ({ ...task, updatedAt }))));
    }
  });
