/*
 * Offers a newer version in a dialog and carries out its two actions, downloading the installer
 * and quitting the program. A download is first tried through the host, which checks the package,
 * and falls back to the browser when that isn't possible. Quitting waits until unfinished work is
 * done. `work` says which action is running and blocks the button of the other, and `status` holds
 * the latest message.
 */
import { useRef, useState } from 'react';
import { clientVersion } from '../../core/base/client-constants.ts';
import { desktopBridge } from '../../core/base/desktop.ts';
import { normalizeExternalUrl, openExternalLink } from '../../core/base/external-links.ts';
import { readyToClose } from '../../core/base/window-closing.ts';
import { Button, Dialog, Fold, isMeantClick, Layer, LinkButton, Message, Steps, type Tone } from '../../ui/index.ts';
import {
  type AppVersion,
  changeNotes,
  updateDownloadUrl,
  updateForceFlag,
  updateLatestVersion,
  updateSizeText,
} from './app-version.ts';
import s from './update-dialog.module.css';
import { verifyUpdatePackage } from './verify-update.ts';

const steps = [
  { label: '先下载安装包', note: '点击“下载安装包”，在浏览器中完成下载。下载时可以继续使用软件。' },
  { label: '保存工作并退出软件', note: '确认下载完成，保存正在编辑的内容，再点击“退出软件”。' },
  { label: '运行下载的安装包', note: '退出软件后，运行已下载的安装包，按安装向导完成更新。' },
];

type Status = { tone: Tone; text: string };
const info = (text: string): Status => ({ tone: 'info', text });
const failure = (text: string): Status => ({ tone: 'danger', text });

export function AppUpdateDialog({
  info: version,
  onClose,
  onSkip,
  currentVersion = clientVersion,
}: {
  info: AppVersion;
  onClose: () => void;
  onSkip: () => void;
  currentVersion?: string;
}) {
  const [status, setStatus] = useState<Status>();
  const [work, setWork] = useState<'download' | 'quit'>();
  // The dialog comes unasked, maybe under typing hands: no key may mean anything at first.
  const text = useRef<HTMLDivElement>(null);
  // A forced update can't be closed, put off or skipped: the close label and both links are left
  // out, and closing does nothing.
  const isForced = updateForceFlag(version);
  // Without a usable address the download button stays disabled and a hint refers the user to the
  // administrator.
  const address = normalizeExternalUrl(updateDownloadUrl(version));
  const size = updateSizeText(version);

  async function download() {
    setWork('download');
    setStatus(undefined);
    try {
      // The host knows no service to which a relative address could belong.
      const check = await verifyUpdatePackage({ ...version, downloadUrl: address });
      // Three ways lead on: a verified package is opened, a failed check shows its message and
      // stops there, and any other reason sends the user to the browser. A package that failed its
      // check is therefore not offered again through the browser.
      if (check.ok) {
        setStatus(info('安装包 SHA-256 校验通过，正在启动安装程序……'));
        await desktopBridge()?.openPath?.(check.path);
      } else if (check.reason === 'verify-failed') {
        setStatus(failure(check.message));
      } else {
        await openExternalLink(address);
        // Set only after the link was opened, so a failure to open it goes to the catch below and
        // this message doesn't appear.
        setStatus(info('已打开下载页面。请等待下载完成，保存工作后再退出软件并安装。'));
      }
    } catch {
      setStatus(failure('下载页面暂时无法打开，请联系管理员获取安装包。'));
    }
    // Reached after success and failure alike, since the catch above swallows the error. It frees
    // both buttons again.
    setWork(undefined);
  }

  async function quit() {
    // Keeps a message that is already shown but takes the failure's tone from it. Without a
    // message nothing appears.
    setStatus((shown) => shown && info(shown.text));
    const quitApp = desktopBridge()?.quitAppForUpdate;
    // Without a host that can quit, the user is asked to do it by hand, and the dialog doesn't
    // turn busy.
    if (!quitApp) {
      setStatus(info('请保存当前工作，并手动退出Pelorin后再安装。'));
      return;
    }
    setWork('quit');
    try {
      // Must come before `quitApp`: it waits for work handed to `finishBeforeClosing`, such as a
      // last save, which quitting at once could cut off.
      await readyToClose();
      await quitApp();
    } catch {
      // Only a failure ends the busy state. After success the button stays busy, as the program is
      // about to end.
      setWork(undefined);
      setStatus(failure('退出失败。请保存当前工作，并手动退出Pelorin后再安装。'));
    }
  }

  return (
    <Layer>
      <Dialog
        title={String(version.title || '发现新版本')}
        note={`当前版本 ${currentVersion} → 最新版本 ${updateLatestVersion(version) || '新版本'}`}
        unsaved={false}
        unasked
        focus={text}
        closeLabel={isForced ? null : '关闭更新提醒'}
        onClose={isForced ? () => {} : onClose}
        aside={
          !isForced && (
            <>
              <LinkButton onClick={() => isMeantClick() && onClose()}>稍后再说</LinkButton>
              <LinkButton onClick={() => isMeantClick() && onSkip()}>跳过本次</LinkButton>
            </>
          )
        }
        actions={
          <>
            <Button paid disabled={work === 'download'} busy={work === 'quit' && '正在退出…'} onClick={quit}>
              退出软件
            </Button>
            <Button
              paid
              kind="primary"
              disabled={!address || work === 'quit'}
              busy={work === 'download' && '正在下载并校验…'}
              onClick={download}
            >
              下载安装包
            </Button>
          </>
        }
      >
        {isForced && <p>请完成更新后继续使用。</p>}
        <div ref={text} tabIndex={-1} className={s.text}>
          <Steps steps={steps} />
        </div>
        <Fold title="更新内容">
          <div className={s.notes}>
            {changeNotes(version).map((note) => (
              <p key={note}>{note}</p>
            ))}
          </div>
        </Fold>
        {size && <p className="hint">{size}</p>}
        {status && <Message tone={status.tone}>{status.text}</Message>}
        {!address && <p className="hint">请联系管理员获取安装包。</p>}
      </Dialog>
    </Layer>
  );
}
