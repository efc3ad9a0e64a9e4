/*
 * Drops businessMode from each row, writes the rest as indented JSON and has the browser download
 * it through a link that never enters the page.
 */
import type { TaskCenterRow } from './task-rows.ts';

/** Offers the rows as a file to download. */
export function exportTaskLog(rows: readonly TaskCenterRow[]): void {
  const lines = rows.map(({ businessMode: _, ...line }) => line);
  const file = new Blob([JSON.stringify(lines, null, 2)], { type: 'application/json;charset=utf-8' });
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = `pelorin-task-log-${Date.now()}.json`;
  link.click();
  URL.revokeObjectURL(link.href);
}
