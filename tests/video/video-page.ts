/*
 * Gives tests the video pages in a seller's terms: go to a page, add samples, press a button, find
 * cards by their state and list the films on disk. The screens are reached through the shell of
 * one running program, and the disk through the home of that same program. Opening a page does not
 * wait for its content; the locators used afterwards do that.
 */
import { readdirSync } from 'node:fs';
import path from 'node:path';
import type { Locator, Page } from 'playwright';
import type { RunningProgram } from '../program/launch.ts';
import { ShellPage } from '../program/shell-page.ts';

export const samples = path.join(import.meta.dirname, '../../service/samples');

/**
 * These are the exact labels in the navigation, because open looks its button up by name.
 */
type PageName = '视频生成' | '动作迁移' | 'Ombrix编导台' | '视频处理' | '字幕擦除' | '视频去水印';

/** The pages for videos, as a seller uses them. */
export class VideoPage {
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

  async open(name: PageName): Promise<void> {
    await this.shell.navigation().getByRole('button', { name, exact: true }).click();
  }

  press = (name: string): Promise<void> => this.shell.press(this.page.getByRole('button', { name, exact: true }));

  /** Of the samples. */
  add = (label: string, ...files: string[]): Promise<void> =>
    this.page.getByLabel(label, { exact: true }).setInputFiles(files.map((file) => path.join(samples, file)));

  /** Cards in that state. */
  cards = (state: string): Locator => this.page.getByRole('main').getByRole('listitem').filter({ hasText: state });

  /** Films in the seller's folder of that page. */
  films(folder = 'video'): string[] {
    // The folder may not exist before the first film is saved. An empty list instead of an error
    // lets tests poll this from the start. Names that begin with a dot are left out.
    try {
      const names = readdirSync(path.join(this.#program.home, 'Pictures/Pelorin/domestic', folder));
      return names.filter((name) => !name.startsWith('.'));
    } catch {
      return [];
    }
  }
}
