/*
 * Builds a page that can save templates and gives tests a computer on which a seller works with
 * the template library. The build runs once for each test file that imports this one, and its
 * folder is removed after the tests. The first sign-in launches the program on that page, and
 * later ones reload it, so a computer keeps its own stored library between sign-ins. Saving goes
 * through a function on the window, everything else through the screens.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import react from '@vitejs/plugin-react';
import { build } from 'vite';
import { afterAll, beforeAll } from 'vitest';
import type { Service } from '../../service/service.ts';
import { launchProgram, type RunningProgram } from '../program/launch.ts';
import { ShellPage } from '../program/shell-page.ts';

let folder = '';
beforeAll(async () => {
  folder = mkdtempSync(path.join(os.tmpdir(), 'plrn-templates-'));
  await build({
    root: path.join(import.meta.dirname, 'page'),
    base: './',
    plugins: [react()],
    logLevel: 'error',
    build: { outDir: folder, emptyOutDir: false, target: 'chrome140' },
  });
});
afterAll(() => rmSync(folder, { recursive: true }));

/** One of the seller's computers, with the template library open. */
export class TemplateComputer {
  readonly #service: Service;
  /**
   * Empty until the first signIn; reading page or shell before that throws.
   */
  #program: RunningProgram | undefined;

  constructor(service: Service) {
    this.#service = service;
  }

  get page() {
    if (!this.#program) throw new Error('Nobody has signed in');
    return this.#program.page;
  }

  get shell() {
    return new ShellPage(this.page);
  }

  /** Nobody is signed in when the page is new. The service allows one computer at a time. */
  async signIn(username = 'demo'): Promise<void> {
    // A reload keeps the program and its home, which is how templates not yet sent survive to the
    // next sign-in.
    if (this.#program) await this.page.reload();
    else {
      const environment = { PLRN_DEV_SERVER_URL: pathToFileURL(path.join(folder, 'index.html')).href };
      this.#program = await launchProgram({ service: this.#service, environment });
    }
    await this.shell.signIn(username);
    const library = this.shell.navigation().getByRole('button', { name: '模板库' });
    const useFolder = this.page.getByRole('button', { name: '使用当前路径' });
    // Either button may come first, and isVisible does not wait, so one of them must be there
    // before it is asked. The call to first() keeps the locator valid when both are shown.
    await library.or(useFolder).first().waitFor();
    if (await useFolder.isVisible()) await useFolder.click();
    await library.click();
    await this.page.getByRole('heading', { name: '模板库', exact: true }).waitFor();
  }

  /** Gives what the seller reads about it. */
  save(name: string, prompt = `${name}的提示词`): Promise<string> {
    // The token comes from the service's newest session that is not replaced, not from this page,
    // so save belongs on the computer that signed in last.
    const session = this.#service.state.records.sessions.findLast(({ replaced }) => !replaced);
    return this.page.evaluate(([token, ...texts]) => window.saveTemplate(token, ...texts), [
      session?.token ?? '',
      name,
      prompt,
    ] as const);
  }

  /**
   * Matches part of the text: 春装 also finds a card named 春装 2.
   */
  card = (name: string) => this.page.getByRole('listitem').filter({ hasText: name });

  async delete(name: string): Promise<void> {
    await this.card(name).getByRole('button', { name: '删除' }).click();
    await this.page.getByRole('dialog').getByRole('button', { name: '删除' }).click();
    await this.card(name).waitFor({ state: 'detached' });
  }

  async rename(name: string, newName: string): Promise<void> {
    await this.card(name).getByRole('button', { name: '编辑' }).click();
    await this.page.getByLabel('模板名称').fill(newName);
    // Returns right after the click, since the service may refuse the edit; callers wait for the
    // outcome themselves.
    await this.page.getByRole('button', { name: '保存修改' }).click();
  }

  /** The names in the library, sorted. */
  names = async (): Promise<string[]> => {
    // The edit button tells templates from other list items. Sorting goes by character code, which
    // puts 冬 before 夏, 春, 秋 and 过.
    const cards = this.page.getByRole('listitem').filter({ has: this.page.getByRole('button', { name: '编辑' }) });
    return (await cards.locator('b[title]').allTextContents()).sort();
  };
}
