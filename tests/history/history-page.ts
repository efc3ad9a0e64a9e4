/*
 * Drives the history page through its visible roles and Chinese labels, so a changed label breaks
 * it. `open` has to come first, since `rows` only describes a search and `resave` clicks within a
 * row found by it.
 */
import type { Locator } from 'playwright';
import type { ShellPage } from '../program/shell-page.ts';

/** The history page, as a seller uses it. */
export class HistoryPage {
  readonly #shell: ShellPage;

  constructor(shell: ShellPage) {
    this.#shell = shell;
  }

  async open(): Promise<void> {
    await this.#shell.navigation().getByRole('button', { name: '历史记录' }).click();
    await this.#shell.page.getByRole('heading', { name: '历史结果' }).waitFor();
  }

  rows = (text: string): Locator => this.#shell.page.getByRole('row').filter({ hasText: text });

  resave = (row: Locator): Promise<void> => row.getByRole('button', { name: '重新保存' }).click();
}
