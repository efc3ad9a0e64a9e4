/*
 * Finds the controls of the library by role and visible text and leaves entering and navigation to
 * `ShellPage`; `signIn` comes before `open`, which ends with a finished search.
 */
import type { Locator, Page } from 'playwright';
import type { RunningProgram } from '../program/launch.ts';
import { ShellPage } from '../program/shell-page.ts';

/** The library of collected products, as a seller uses it. */
export class LibraryPage {
  readonly shell: ShellPage;
  readonly page: Page;

  constructor(program: RunningProgram) {
    this.shell = new ShellPage(program.page);
    this.page = program.page;
  }

  async signIn(): Promise<void> {
    await this.shell.enter();
  }

  async open(): Promise<void> {
    await this.shell.navigation().getByRole('button', { name: '爆款采集' }).click();
    await this.page.getByRole('heading', { name: '爆款库' }).waitFor();
    await this.search();
  }

  /**
   * Looks only inside `main` and for the whole name, so buttons elsewhere don't match.
   */
  press = (name: string): Promise<void> =>
    this.page.getByRole('main').getByRole('button', { name, exact: true }).click();

  /** Waits for the button, which rests while the library is read. */
  async search(): Promise<void> {
    await this.page.locator('button:not([aria-busy])', { hasText: '查询' }).click();
    await this.page.locator('button:not([aria-busy])', { hasText: '查询' }).waitFor();
  }

  /**
   * Leaves out the heading row, whose cells have another role.
   */
  rows = (): Locator => this.page.getByRole('row').filter({ has: this.page.getByRole('cell') });
  /**
   * The leading 共 keeps `total(2)` from matching 共 12 条.
   */
  total = (count: number): Locator => this.page.getByText(`共 ${count} 条`);
  /**
   * Skips status elements without text.
   */
  status = (): Locator => this.page.getByRole('status').filter({ hasText: /./ }).last();
}
