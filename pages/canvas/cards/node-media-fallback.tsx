/*
 * Fills a card with an icon, a line of text and two buttons for supplying media. A problem turns
 * the text into an alert, adds a reload button and makes the upload button plain, so that one
 * primary button remains. Reloading calls a shared function and not a prop, so it isn't tied to
 * this card.
 */
import { Image, Video } from 'lucide-react';
import { Button, ButtonRow, Icon, readBrokenAgain } from '../../ui/index.ts';
import s from './node-card.module.css';

export interface MediaSources {
  onUpload: () => void;
  onPickAsset: () => void;
}

type NodeMediaFallbackProps = MediaSources & {
  type: 'image' | 'video';
  /** Why it has nothing to show, when it isn't empty. */
  problem?: string;
};

/** A picture or video card with nothing to show. */
export function NodeMediaFallback({ type, problem, onUpload, onPickAsset }: NodeMediaFallbackProps) {
  return (
    <div className={s.empty}>
      <Icon of={type === 'video' ? Video : Image} size={24} />
      <span role={problem && 'alert'}>
        {problem ?? (type === 'video' ? '上传视频，或连接上游节点' : '从左侧添加素材，或连接上游节点')}
      </span>
      {problem && (
        <Button kind="primary" size="xs" onClick={readBrokenAgain}>
          重新加载
        </Button>
      )}
      <ButtonRow>
        <Button kind={problem ? 'plain' : 'primary'} size="xs" onClick={onUpload}>
          从本地上传
        </Button>
        <Button size="xs" onClick={onPickAsset}>
          从资产库选择
        </Button>
      </ButtonRow>
    </div>
  );
}
