import type { Page } from 'playwright';

/** As if the computer had been off for three days, or as long as is given. */
export const letTasksAge = (page: Page, days = 3) =>
  page.evaluate((count) => {
    for (const [key, text] of Object.entries(localStorage)) {
      if (!key.startsWith('plrn.generation.tasks')) continue;
      const tasks: { leftAt?: string }[] = JSON.parse(text);
      const time = new Date(Date.now() - count * 86_400_000).toISOString();
      const aged = tasks.map(({ leftAt, ...task }) => ({
        ...{ ...task, createdAt: time, updatedAt: time },
        ...(leftAt && { leftAt: time }),
      }));
      localStorage.setItem(key, JSON.stringify(aged));
    }
  }, days);

/** Whether the images of every task that the service has taken are saved. */
export const areTasksSaved = (page: Page) =>
  page.evaluate(() => {
    const lists = Object.entries(localStorage).filter(([key]) => key.startsWith('plrn.generation.tasks'));
    const tasks: { taskId?: string; status: string }[] = lists.flatMap(([, text]) => JSON.parse(text));
    return tasks.every(({ taskId, status }) => !taskId || status === '已完成');
  });
