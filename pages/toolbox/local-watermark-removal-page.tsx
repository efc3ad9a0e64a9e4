/*
 * Sends the pasted text to the desktop host, which saves one film per press, and shows the saved
 * films as cards that can be played. `save` drives it: it locks the page, checks that the host and
 * a text are there, awaits the reply, puts the film at the head of the list and takes its link out
 * of the field. A failure on that way ends in a notice and leaves the text for another try. The
 * list lives in the component's state, so it is gone once the page unmounts.
 */
import { Link } from 'lucide-react';
import { useState } from 'react';
import { shareLinks } from '../../bridge/share-links.ts';
import type { LocalWatermarkReply } from '../../bridge/video-tools.ts';
import { messageForSeller } from '../core/api/error-texts/message-for-seller.ts';
import { desktopBridge } from '../core/base/desktop.ts';
import { refuseUnless } from '../core/contracts/refuse-unless.ts';
import { OutputFolderRow } from '../forms/fields/output-folder-row.tsx';
import { useNotice } from '../forms/use-notice.ts';
import { useToolOutputDir } from '../forms/use-tool-output-dir.ts';
import type { WorkspacePageProps } from '../forms/workspace-page.ts';
import { Film } from '../tasks/cards/film.tsx';
import { Badge, Button, Card, Empty, TextArea, Viewer, Wall, WorkMessage, WorkPage } from '../ui/index.ts';

type SavedFilm = Pick<LocalWatermarkReply, 'filePath' | 'fileName' | 'title' | 'outputDir' | 'sourcePlatform'> & {
  /** Where the page can show it. */
  preview: string;
};

/** Saves the film behind a share link as it is. Nothing is paid for, and no picture is changed. */
export function LocalWatermarkRemovalPage({
  title,
  ...page
}: Pick<WorkspacePageProps, 'title' | 'businessMode' | 'apiClient'>) {
  const [outputDir, chooseOutputDir] = useToolOutputDir('watermark_remove', page);
  const [link, setLink] = useState('');
  const [isSaving, setSaving] = useState(false);
  const [films, setFilms] = useState<readonly SavedFilm[]>([]);
  // The film open in the viewer; undefined keeps the viewer closed.
  const [shown, setShown] = useState<SavedFilm>();
  const notice = useNotice({ link, outputDir });

  async function save() {
    // A second press during a save would ask the host for the same link twice.
    if (isSaving) return;
    const tell = notice.press();
    setSaving(true);
    try {
      const bridge = desktopBridge();
      // Throws into the catch below, so a page without the host ends in a notice. The check also
      // narrows `bridge` for the calls that follow.
      refuseUnless(bridge?.localWatermarkRemove !== undefined, '当前环境无法保存视频');
      refuseUnless(link.trim() !== '', '请粘贴视频分享链接');
      // The whole text goes to the host, surrounding words included, not a link picked out here.
      const reply = await bridge.localWatermarkRemove({ sourceUrl: link, outputDir });
      refuseUnless(reply.ok, reply.error || '保存失败，请稍后重试。');
      // A host without `fileUrls`, or an empty answer, gives '' as the preview; the film still
      // gets its card.
      const [preview = ''] = (await bridge.fileUrls?.([reply.filePath])) ?? [];
      setFilms((saved) => [{ ...reply, preview }, ...saved]);
      // The host saves the first one. The others wait for the next press.
      const [saved, ...others] = shareLinks(link);
      // Compares whole links: with one ending in /1 given twice and one ending in /12, both of the
      // first go and the other stays. When no other link is left, the field becomes empty.
      setLink(others.filter((one) => one !== saved).join('\n'));
    } catch (error) {
      tell(messageForSeller(error, '保存失败，请稍后重试。'), true);
    } finally {
      // Runs after a refusal too; otherwise the page would stay locked and `save` would return at
      // once from then on.
      setSaving(false);
    }
  }

  return (
    <WorkPage
      title={title}
      note="粘贴分享链接，保存页面播放的原视频。"
      locked={isSaving}
      fields={
        <TextArea
          label="视频分享链接"
          rows={4}
          placeholder="粘贴公开视频的分享链接，可以连同分享文字一起粘贴"
          value={link}
          onChange={setLink}
        />
      }
      dock={
        <>
          <WorkMessage {...notice} />
          <OutputFolderRow folder={outputDir} chooseLabel="选择视频保存位置" onChoose={chooseOutputDir} />
          <Button kind="primary" size="l" wide busy={isSaving && '正在查找并保存'} onClick={save}>
            保存视频
          </Button>
          <p className="hint">请只保存您有权使用的视频</p>
        </>
      }
    >
      {films.length === 0 && (
        <Empty icon={Link} title="暂无已保存的视频">
          粘贴链接并保存后，视频会显示在这里。
        </Empty>
      )}
      <Wall min={220}>
        {films.map((film) => (
          <Card
            key={film.filePath}
            title={film.title}
            picture={<Film src={film.preview} alt={film.title} onOpen={() => setShown(film)} />}
            badge={
              <Badge state="done" bare>
                已保存
              </Badge>
            }
            actions={
              <Button kind="quiet" size="xs" onClick={() => void openFolder(film.outputDir)}>
                打开目录
              </Button>
            }
          >
            <p className="cut" title={film.filePath}>
              {film.fileName}
            </p>
            <p>{film.sourcePlatform}</p>
          </Card>
        ))}
      </Wall>
      {shown && (
        <Viewer title={shown.title} onClose={() => setShown(undefined)}>
          {/* biome-ignore lint/a11y/useMediaCaption: a film from elsewhere, as it is */}
          <video src={shown.preview} controls autoPlay />
        </Viewer>
      )}
    </WorkPage>
  );
}

/** A folder that is gone can't be shown. */
const openFolder = async (folder: string) => {
  // Without a host or its `openPath` the chain ends before `catch` and nothing happens. A
  // rejection is swallowed here because the card calls this with `void`, so nobody else would
  // handle it.
  await desktopBridge()
    ?.openPath?.(folder)
    .catch(() => undefined);
};
