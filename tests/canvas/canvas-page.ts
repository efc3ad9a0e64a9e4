import type { Locator, Page } from 'playwright';
import type { RunningProgram } from '../program/launch.ts';
import { ShellPage } from '../program/shell-page.ts';

/** An open canvas, as a seller uses it. */
export class CanvasPage {
  readonly shell: ShellPage;

  constructor({ page }: Pick<RunningProgram, 'page'>) {
    this.shell = new ShellPage(page);
  }

  get page(): Page {
    return this.shell.page;
  }

  /** Signs in and opens the canvas with this title. */
  async open(title: string): Promise<void> {
    await this.shell.signIn('demo');
    await this.page.getByRole('button', { name: '使用当前路径' }).click();
    await this.shell.navigation().getByRole('button', { name: '创作画布', exact: true }).click();
    await this.openFromList(title);
  }

  async openFromList(title: string): Promise<void> {
    await this.page.getByRole('main').getByRole('button', { name: title }).first().click();
    await this.page.getByRole('textbox', { name: '画布名称' }).waitFor();
  }

  card = (title: string): Locator => this.page.getByRole('article', { name: title, exact: true });

  /** In pixels of the window. */
  async placeOf(title: string): Promise<{ x: number; y: number; width: number; height: number }> {
    const box = await this.card(title).boundingBox();
    if (!box) throw new Error(`The card ${title} doesn't show`);
    return box;
  }
}
