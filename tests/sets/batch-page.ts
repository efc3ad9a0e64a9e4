/*
 * Operates the batch page of a running program through Playwright, lists the files that the
 * program has saved, and puts templates into the service's records. A test signs in, opens the
 * page by its link, and then fills, chooses and presses. The methods for the page need a living
 * program, whereas `files` only reads its home folder. `saveTemplates` touches nothing but the
 * service.
 */
import { readdirSync } from 'node:fs';
import path from 'node:path';
import type { Locator, Page } from 'playwright';
import type { Service } from '../../service/service.ts';
import type { RunningProgram } from '../program/launch.ts';
import { ShellPage } from '../program/shell-page.ts';

export const samples = path.join(import.meta.dirname, '../../service/samples');

/** The page for many products, as a seller uses it. Only a link leads there. */
export class BatchPage {
  readonly shell: ShellPage;
  readonly #program: RunningProgram;

  constructor(program: RunningProgram) {
    this.#program = program;
    this.shell = new ShellPage(program.page);
  }

  get page(): Page {
    return this.shell.page;
  }

  async signIn(): Promise<void> {
    await this.shell.enter();
  }

  /**
   * The heading tells which batch page has opened: the cross-border one shows another, which the
   * caller must pass.
   */
  async open(heading = '批量任务'): Promise<void> {
    await this.#program.launchAgain('plrn://navigate?page=batch');
    await this.page.getByRole('heading', { name: heading, level: 1 }).waitFor();
  }

  /**
   * Hidden file inputs are passed over. The locator is looked up anew at each use, so it follows a
   * change of tab.
   */
  uploads = (): Locator => this.page.getByRole('main').locator('input[type=file]:visible').first();

  /** Of the samples. */
  async addPhotos(...names: string[]): Promise<void> {
    // The files are set as one selection, which is why the page must report the number of just
    // these names: two names wait for `已选择 2 个文件`.
    await this.uploads().setInputFiles(names.map((name) => path.join(samples, name)));
    await this.page.getByText(`已选择 ${names.length} 个文件`).waitFor();
  }

  choose = (name: string, label: string): Promise<unknown> =>
    this.page.getByLabel(name, { exact: true }).selectOption({ label });

  show = (kind: '详情页批量' | '视频批量' | '跨境视频批量'): Promise<void> =>
    this.page.getByRole('main').getByText(kind, { exact: true }).click();

  async write(...scripts: string[]): Promise<void> {
    // The fields count from 01, so index 0 fills `视频任务 01`. The fixed zero suits up to nine
    // scripts.
    for (const [index, script] of scripts.entries()) {
      await this.page.getByRole('textbox', { name: `视频任务 0${index + 1}` }).fill(script);
    }
  }

  press = (name: string): Promise<void> => this.shell.press(this.page.getByRole('button', { name, exact: true }));

  /** Lines of the table that say so. */
  lines = (text: string | RegExp): Locator => this.page.getByRole('row').filter({ hasText: text });

  notice = (): Locator => this.page.getByRole('dialog', { name: '批量任务完成' });

  /** Files of both pages in the seller's folder, below their folders. */
  files(market = 'domestic'): string[] {
    // Each market has its own folder, so files of the cross-border page are listed only when asked
    // for by name.
    const root = path.join(this.#program.home, 'Pictures/Pelorin', market, 'batch');
    try {
      // The paths are relative to the batch folder and sorted. A dot at the start of any part
      // drops the file: `影棚/.part/1.png` goes, `影棚/1.png` stays.
      return (
        readdirSync(root, { recursive: true, withFileTypes: true })
          .filter((entry) => entry.isFile())
          .map(({ parentPath, name }) => path.relative(root, path.join(parentPath, name)))
          // Unfinished ones lie in hidden folders.
          .filter((file) => !/(?:^|[\\/])\./.test(file))
          .sort()
      );
    } catch {
      // Before the first file is saved the folder doesn't exist. An empty list lets callers poll
      // from the start.
      return [];
    }
  }
}

/** As the account has saved them on another computer. */
export function saveTemplates(service: Service, ...names: string[]): void {
  const updatedAt = service.clock.iso();
  for (const name of names) {
    const fields = {
      client_template_id: name,
      business_mode: 'domestic',
      group: 'detail',
      workspace: '详情页图片',
      name,
    };
    const payload = { prompt_详情页方案1提示词: `${name}的首屏`, param_ratio_输出比例: '3:4' };
    const row = { id: name, accountId: 1001, revision: 1, updatedAt, deleted: false };
    service.state.records.templates.push({ ...row, fields: { ...fields, payload, asset_scope: [] } });
  }
}
