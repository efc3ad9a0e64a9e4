/*
 * Connects the pairing rules to the desktop program: a stored list of extension origins, the two
 * dialogs and the menu entry. At the start the list is read into the caller's set, which the
 * pairing and the management dialog then share, so each sees the other's changes at once.
 * Approvals and revocations go back to the file as a whole list.
 */
import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { onceReleased } from '../files/replace-file.ts';
import { replaceText } from '../files/replace-json.ts';
import type { Platform } from '../platform/platform.ts';
import { createExtensionPairing, type ExtensionPairing, isExtensionOrigin } from './pairing.ts';

type Desk = Pick<Platform, 'folder' | 'ask' | 'addMenu'>;

/** Loads the pairings of earlier runs into the set and adds the menu that shows and revokes them. */
export async function initializeBridgePairing(platform: Desk, paired: Set<string>): Promise<ExtensionPairing> {
  const file = path.join(platform.folder('userData'), 'hot_collector_paired_extensions_v1.json');
  // Filled in place and before the pairing exists, so an extension from an earlier run is let in
  // without a question.
  for (const origin of await storedOrigins(file)) paired.add(origin);
  const pairing = createExtensionPairing(paired, {
    confirm: (origin) => confirmPairing(platform, origin),
    persist: (origins) => replaceText(file, [JSON.stringify(origins)]),
  });
  platform.addMenu('采集扩展', [
    {
      label: '管理或撤销配对…',
      accelerator: 'CmdOrCtrl+Shift+P',
      click: () => void managePairings(platform, paired, pairing),
    },
  ]);
  return pairing;
}

/** Without a readable list the extensions pair again when they next connect. */
async function storedOrigins(file: string): Promise<string[]> {
  try {
    const origins: unknown = JSON.parse(await onceReleased(() => readFile(file, 'utf8')));
    return Array.isArray(origins) ? origins.filter(isExtensionOrigin) : [];
  } catch {
    return [];
  }
}

async function confirmPairing(platform: Desk, origin: string): Promise<boolean> {
  const buttons = ['拒绝', '信任并配对'];
  const pressed = await platform.ask({
    kind: 'warning',
    title: '确认采集扩展配对',
    message: '只允许你信任的采集扩展连接Pelorin。',
    detail: [
      `扩展 ID：${new URL(origin).hostname}`,
      '',
      '请将此 ID 与浏览器扩展管理页面中显示的 ID 核对一致。Pelorin无法验证扩展的发布者；配对后，该扩展会以当前登录账号写入本地爆款库，并同步到云端。',
      '可按 Ctrl+Shift+P 管理或撤销配对。',
    ].join('\n'),
    buttons,
    cancel: 0,
    standsAlone: true,
  });
  // Compared by label, so 0 and an index outside the array both count as a refusal.
  return buttons[pressed] === '信任并配对';
}

async function managePairings(platform: Desk, paired: ReadonlySet<string>, pairing: ExtensionPairing): Promise<void> {
  const buttons = ['关闭', '撤销全部配对'];
  try {
    const pressed = await platform.ask({
      kind: 'question',
      title: '采集扩展配对',
      message: '已配对的采集扩展',
      detail: [...paired].join('\n') || '暂无配对扩展。请从可信采集扩展重新连接以发起配对。',
      buttons,
      cancel: 0,
    });
    if (buttons[pressed] === '撤销全部配对') await pairing.revoke();
  } catch (error) {
    // When `revoke` fails, the set is already empty but the file may still hold the old list,
    // which the next start would load.
    console.error('the pairings could not be revoked', error);
    await platform
      .ask({
        kind: 'error',
        title: '撤销配对失败',
        message: '本次连接已拒绝，请检查本机数据目录写入权限后重新撤销配对。',
        buttons: ['确定'],
        cancel: 0,
      })
      .catch(() => {});
  }
}
