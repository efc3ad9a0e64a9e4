/*
 * Builds the records that a service without saved ones can begin with: two accounts with points,
 * an employee of the first, two notices and otherwise empty lists. The helper fills in whatever an
 * account leaves out. Each call makes new lists, and the caller's `now` dates both notices.
 */
import type { Account, Records } from './records.ts';

export const allPermissions = ['*'];

/**
 * The given fields are spread last, so they win over the defaults. A limit of null switches off
 * its check in `startTask`.
 */
const account = (
  fields: Pick<Account, 'id' | 'username' | 'name' | 'role' | 'billingId'> & Partial<Account>,
): Account => ({
  password: 'pelorin',
  phone: '',
  image: 0,
  video: 0,
  permissions: allPermissions,
  dailyLimit: null,
  singleTaskLimit: null,
  totalLimit: null,
  status: 'active',
  deletedAt: null,
  ...fields,
});

/** A new service: a seller with points, an employee of theirs, and a second seller. */
export function firstRecords(now: string): Records {
  // The employee's own wallets stay at 0: `billingId` 1001 makes the first account pay. A
  // single-task limit of 2000 lets an order of 2000 through and refuses 2001.
  return {
    accounts: [
      account({
        id: 1001,
        username: 'demo',
        name: '演示店铺',
        phone: '13800138000',
        role: 'main',
        billingId: 1001,
        image: 128650,
        video: 32000,
      }),
      account({
        id: 1002,
        username: 'demo-staff',
        name: '美工小林',
        role: 'sub',
        billingId: 1001,
        dailyLimit: 20000,
        singleTaskLimit: 2000,
        totalLimit: 100000,
      }),
      account({
        id: 2001,
        username: 'second',
        name: '海外分店',
        role: 'main',
        billingId: 2001,
        image: 50000,
        video: 10000,
      }),
    ],
    sessions: [],
    charges: [],
    uploads: [],
    tasks: [],
    notices: [
      {
        id: 'notice-1',
        type: 'system',
        title: '欢迎使用Pelorin',
        content: '上传商品图，写一句描述，几分钟内得到可以直接上架的图片。',
        createdAt: now,
        readBy: [],
      },
      {
        id: 'notice-2',
        type: 'feature',
        title: '一键商品包已开放',
        content: '一次生成主图、详情图和白底图，结果按商品分文件夹保存。',
        createdAt: now,
        readBy: [],
        actionPage: 'product_package',
      },
    ],
    tickets: [],
    templates: [],
    rejected: [],
  };
}
