/*
 * Gives tests the agent's page of a running program: open enters the program and goes to the page,
 * after which the locators and the two actions work on it. Locators search again at each use, so
 * they may be made before their elements appear.
 */
import path from 'node:path';
import type { Locator } from 'playwright';
import type { RunningProgram } from '../program/launch.ts';
import { ShellPage } from '../program/shell-page.ts';

/**
 * Resolved from the folder of this module, so the tests may be run from any working directory.
 */
const samples = path.join(import.meta.dirname, '../../service/samples');

/** The agent's workspace, as a seller uses it. */
export class AgentPage {
  readonly shell: ShellPage;
  readonly #program: RunningProgram;

  constructor(program: RunningProgram) {
    this.#program = program;
    this.shell = new ShellPage(program.page);
  }

  get page() {
    return this.#program.page;
  }

  async open(): Promise<void> {
    await this.shell.enter();
    await this.shell.navigation().getByRole('button', { name: 'Ombrix Agent' }).click();
    // The box marks the end of loading; callers may type as soon as open returns.
    await this.box().waitFor();
  }

  box = (): Locator => this.page.getByLabel('给 Agent 的消息');
  log = (): Locator => this.page.getByRole('log', { name: '对话消息' });
  step = (name: string): Locator => this.log().getByRole('region', { name });
  materials = (): Locator => this.page.getByRole('complementary', { name: '本次创作' });

  /** Results that the log really shows. */
  pictures = (): Promise<number> =>
    this.log()
      .getByTitle('继续使用这张图片')
      .locator('img')
      .evaluateAll((images: HTMLImageElement[]) => images.filter(({ naturalWidth }) => naturalWidth > 0).length);

  async addFile(name: string): Promise<void> {
    await this.page.getByLabel('添加素材文件').setInputFiles(path.join(samples, name));
  }

  async say(text: string): Promise<void> {
    await this.box().fill(text);
    // Ready once the first conversation is there.
    await this.page.getByRole('button', { name: '发送消息' }).click({ trial: true });
    // The click before this is a trial: it waits until the button could be pressed but sends
    // nothing. The message leaves with this key alone.
    await this.box().press('Enter');
  }
}
