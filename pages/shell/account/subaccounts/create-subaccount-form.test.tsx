/*
 * Fills in the rendered form in a browser and watches the mocked create and refuse. Both mocks are
 * shared by the tests and reset before each one, so calls do not carry over.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from '../../../ui/render.fixture.ts';
import { CreateSubaccountForm } from './create-subaccount-form.tsx';

const create = vi.fn();
const refuse = vi.fn();

beforeEach(() => {
  // The form takes true as success and empties itself; a bare mock would give undefined and leave
  // the typed texts in place.
  create.mockReset().mockResolvedValue(true);
  refuse.mockReset();
  render(<CreateSubaccountForm mayManage message={undefined} create={create} refuse={refuse} />);
});

const submit = () => page.getByRole('button', { name: '创建子账号' }).click();
const total = page.getByLabelText('总额度，留空表示不限制');
const daily = page.getByLabelText('单日上限（选填）');

test('sends what was typed, then starts anew', async () => {
  await page.getByLabelText('登录账号 / 手机号').fill('xiaozhou');
  await page.getByLabelText('初始密码').fill(' p ');
  await daily.fill('0');
  await total.fill('10.50');
  await page.getByText('视频生成').click();
  await submit();
  // The password keeps its spaces, a blank phone is left undefined and a blank name stays ''. A
  // typed '0' is sent as 0, a blank limit as null.
  expect(create).toHaveBeenCalledExactlyOnceWith({
    username: 'xiaozhou',
    phone: undefined,
    name: '',
    password: ' p ',
    permissions: ['product_main', 'white_bg', 'buyer_show', 'batch', 'history', 'templates'],
    daily_point_limit: 0,
    single_task_point_limit: null,
    total_point_limit: 10.5,
  });
  // An empty number input has the value null in this matcher, not ''.
  await expect.element(total).toHaveValue(null);
  await expect.element(page.getByLabelText('视频生成')).toBeChecked();
});

test('amounts that are no points are not sent', async () => {
  await daily.fill('0.15');
  await submit();
  await daily.fill('');
  await total.fill('10.555');
  await submit();
  // The browser itself stops these two submits, as 0.15 is off the step of 0.1 and 10.555 off that
  // of 0.01. '1e2' is a valid number to the input, so it gets through to parsePointAmount, which
  // refuses it.
  expect(refuse).not.toHaveBeenCalled();
  await total.fill('1e2');
  await submit();
  expect(refuse).toHaveBeenCalledWith('总额度必须是大于等于 0 的数字，最多保留 2 位小数');
  expect(create).not.toHaveBeenCalled();
});
