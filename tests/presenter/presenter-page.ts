/*
 * Drives the presenter page through the labels and roles a seller sees, with `ShellPage` doing the
 * sign-in and the navigation. `open` has to come first, since it leads from the sign-in window to
 * the step tabs. Actions resolve once Playwright has carried them out, while `cards` and `notice`
 * hand back locators that the caller still has to wait on. Photos come from the service's samples,
 * downloads from the program's home folder.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import type { Locator, Page } from 'playwright';
import type { RunningProgram } from '../program/launch.ts';
import { ShellPage } from '../program/shell-page.ts';

const photos = path.join(import.meta.dirname, '../../service/samples');

/** The presenter page, as a seller uses it. */
export class PresenterPage {
  /**
   * Collects errors of the page from its construction on, so a test can check `shell.errors` at
   * its end.
   */
  readonly shell: ShellPage;
  readonly #program: RunningProgram;

  constructor(program: RunningProgram) {
    this.#program = program;
    this.shell = new ShellPage(program.page);
  }

  get page(): Page {
    return this.shell.page;
  }

  async open(): Promise<void> {
    await this.shell.enter();
    await this.shell.navigation().getByRole('button', { name: '数字人口播', exact: true }).click();
    await this.page.getByRole('tablist', { name: '数字人口播步骤' }).waitFor();
  }

  /**
   * `shell.press` first runs `pressElsewhere`, so that two presses in quick succession don't count
   * as one double click.
   */
  press = (name: string): Promise<void> => this.shell.press(this.page.getByRole('button', { name, exact: true }));

  step = (name: string): Promise<void> => this.page.getByRole('tab', { name }).click();

  write = (text: string): Promise<void> => this.page.getByRole('textbox', { name: '文案内容' }).fill(text);

  photo = (file: string): string => path.join(photos, file);

  async addPortrait(file = 'skin-peach.jpg'): Promise<void> {
    await this.page.getByLabel(/人物图片/).setInputFiles(this.photo(file));
  }

  /** Brings a photo to one that is shown already. */
  async bring(how: 'drop' | 'paste', shown: string, file: string): Promise<void> {
    const photo = { name: file, base64: readFileSync(this.photo(file), 'base64') };
    await this.page.getByAltText(shown).evaluate(
      (target, { how, name, base64 }) => {
        const data = new DataTransfer();
        // `atob` gives one character for each byte, with codes from 0 to 255: "AP8=" becomes [0,
        // 255].
        const bytes = Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0));
        data.items.add(new File([bytes], name, { type: 'image/jpeg' }));
        // With `bubbles` a handler on an ancestor of the picture hears the event too, and
        // `cancelable` gives its `preventDefault` an effect.
        const init = { bubbles: true, cancelable: true };
        const isDrop = how === 'drop';
        target.dispatchEvent(
          isDrop
            ? new DragEvent(how, { ...init, dataTransfer: data })
            : new ClipboardEvent(how, { ...init, clipboardData: data }),
        );
      },
      { how, ...photo },
    );
  }

  /** Cards of the current step in that state. */
  cards = (state: string): Locator => this.page.getByRole('main').getByRole('listitem').filter({ hasText: state });

  /** What the notice above the buttons says. */
  notice = (text: string | RegExp): Locator => this.page.getByText(text);

  /** Seconds that the players of the page can show. */
  playable = (kind: 'audio' | 'video'): Promise<number[]> =>
    this.page
      .getByRole('main')
      .locator(`li ${kind}`)
      .evaluateAll((players: HTMLMediaElement[]) => players.map(({ duration }) => duration).filter(Number.isFinite));

  /** Files in the seller's folder for downloads. */
  downloads(): string[] {
    // Before a first download the folder may not exist, which counts as no files.
    const folder = path.join(this.#program.home, 'Downloads');
    return existsSync(folder) ? readdirSync(folder) : [];
  }
}
