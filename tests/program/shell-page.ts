import path from 'node:path';
import type { Locator, Page } from 'playwright';
import { pressElsewhere } from '../../pages/ui/second-click.fixture.ts';

const screens = path.join(import.meta.dirname, '../../test-results/screens');

/** The sign-in window and the frame around the pages, as a seller uses them. */
export class ShellPage {
  readonly page: Page;
  /** What went wrong in the page, whoever reported it. */
  readonly errors: string[] = [];

  constructor(page: Page) {
    this.page = page;
    page.on('pageerror', (error) => this.errors.push(String(error)));
    page.on('console', (message) => {
      if (message.type() === 'error') this.errors.push(message.text());
    });
  }

  async signIn(username: string, password = 'pelorin'): Promise<void> {
    await this.page.getByLabel('账号').fill(username);
    await this.page.getByPlaceholder('密码').fill(password);
    await this.page.keyboard.press('Enter');
  }

  /** Signs in with the first account and takes the folder that the program proposes. */
  async enter(): Promise<void> {
    await this.signIn('demo');
    const folderQuestion = this.page.getByRole('button', { name: '使用当前路径' });
    // Asked once for each computer.
    await folderQuestion.or(this.account('演示店铺')).first().waitFor();
    if (await folderQuestion.isVisible()) await folderQuestion.click();
  }

  /** The name of the account, once the workspace shows it. */
  account = (name: string): Locator => this.page.getByRole('banner').getByText(name, { exact: true });

  navigation = (): Locator => this.page.getByRole('navigation', { name: '功能导航' });

  heading = (): Locator => this.page.getByRole('heading', { level: 1 });

  /**
   * An opened page takes the focus once its code is there. Until then a key may go somewhere else than to what was focused
   * for it.
   */
  untilPageHasFocus = (): Promise<void> => this.page.locator('main:focus, main :focus').waitFor();

  /** A press that was meant, also where the last one has just been: a paid button ignores the second click of a double one. */
  async press(button: Locator): Promise<void> {
    await this.page.evaluate(pressElsewhere);
    await button.click();
  }

  async signOut(): Promise<void> {
    await this.page.getByRole('button', { name: '设置菜单' }).click();
    await this.page.getByRole('menuitem', { name: '退出' }).click();
    await this.page.getByRole('button', { name: '登录' }).waitFor();
  }

  /** Leaves a picture of the window in test-results/screens. */
  async picture(name: string): Promise<void> {
    // The browser shows pictures only once they are decoded, which is later than loaded.
    await this.page.evaluate(() =>
      Promise.allSettled(Array.from(document.images, (image) => image.complete && image.decode())),
    );
    await this.page.screenshot({ path: path.join(screens, `${name}.png`), animations: 'disabled' });
  }
}
